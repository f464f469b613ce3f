export interface AccountMenuProps {
  account: string
  open: boolean
  onToggle: () => void
  onClose: () => void
  onLogout: () => void
}

export function AccountMenu(_props: AccountMenuProps) {
  return null
}
