export interface LanguageMenuProps {
  /** Saves the choice at the backend. */
  persist?: boolean
  panelId?: string
}

export function LanguageMenu(_props: LanguageMenuProps) {
  return null
}
