export interface CloudAuthModalProps {
  onClose: () => void
  /** Fails when the account could not be read after the sign-in. */
  onAuthenticated: () => Promise<void>
}

export function CloudAuthModal(_props: CloudAuthModalProps) {
  return null
}
