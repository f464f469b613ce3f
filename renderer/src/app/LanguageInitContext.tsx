/*
 * Supplies a closed first-language choice to the components beneath the provider: nothing is open
 * or busy, and its actions do nothing. The value is one constant, so it stays the same between
 * renders.
 */
import { createContext, type ReactNode, useContext } from 'react'
import type { Language } from '../shared/i18n'

export interface LanguageInit {
  open: boolean
  selected: Language
  busy: boolean
  error: string
  readBlocked: boolean
  select: (language: Language) => void
  continueSelection: () => Promise<void>
  retry: () => void
}

const CLOSED: LanguageInit = {
  open: false,
  selected: 'en',
  busy: false,
  error: '',
  readBlocked: false,
  select: () => {},
  continueSelection: async () => {},
  retry: () => {},
}

/**
 * `null` stands for no provider, which lets the hook throw instead of returning a closed state.
 */
const LanguageInitContext = createContext<LanguageInit | null>(null)

export function LanguageInitProvider({ children }: { children: ReactNode }) {
  return <LanguageInitContext value={CLOSED}>{children}</LanguageInitContext>
}

export function useLanguageInit(): LanguageInit {
  const languageInit = useContext(LanguageInitContext)
  if (!languageInit) throw new Error('useLanguageInit must be used within LanguageInitProvider')
  return languageInit
}
