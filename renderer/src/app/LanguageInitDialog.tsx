import type { Language } from '../shared/i18n'

export interface LanguageInitDialogProps {
  selected: Language
  busy: boolean
  error: string
  readBlocked: boolean
  onSelect: (language: Language) => void
  onContinue: () => void
  onRetry: () => void
}

export function LanguageInitDialog(_props: LanguageInitDialogProps) {
  return null
}
