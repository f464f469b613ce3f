import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import { ApiError, api, describeApiError, describeApiErrorNotice, isUnanswered } from '../../shared/api'
import { getLanguage, isSupportedLanguage, type Language, setLanguage, translateForLanguage } from '../../shared/i18n'
import { pushNoticeToast } from '../../shared/kit/toast'
import { asRecord, firstPresent } from '../../shared/records/record'
import { useBackendStartup } from './BackendStartupContext'
import { saveLanguage } from './saveLanguage'

interface LanguageChoice {
  open: boolean
  /** Highlighted in the dialog, and the language in which the dialog speaks. */
  selected: Language
  busy: boolean
  error: string
  /** It could not be learned whether a language was chosen: the operator asks once more. */
  readBlocked: boolean
  /** A choice could not be saved: the operator tries once more, and then goes on in any case. */
  saveRefused: boolean
  /** Nor the second time. The choice then counts until the saved one can be read, and holds nobody up. */
  unsaved: boolean
  /** The saved language is on the screen, or not to be had soon. Texts that are kept should wait for this. */
  settled: boolean
}

const CLOSED: LanguageChoice = {
  open: false,
  selected: 'en',
  busy: false,
  error: '',
  readBlocked: false,
  saveRefused: false,
  unsaved: false,
  settled: false,
}

/** Screens don't wait longer than this for the language: one of them may hold the way to stop an arm. */
const LONGEST_WAIT_MS = 500

const LanguageInitContext = createContext<ReturnType<typeof useLanguageChoice> | null>(null)

/** Applies the saved language, and has the operator choose one when there is none. */
export function LanguageInitProvider({ children }: { children: ReactNode }) {
  return <LanguageInitContext value={useLanguageChoice()}>{children}</LanguageInitContext>
}

export function useLanguageInit() {
  const languageInit = useContext(LanguageInitContext)
  if (!languageInit) throw new Error('useLanguageInit must be used within LanguageInitProvider')
  return languageInit
}

function useLanguageChoice() {
  const { usable, readyRevision } = useBackendStartup()
  const [choice, setChoice] = useState(CLOSED)
  const [readCount, setReadCount] = useState(0)
  const change = (part: Partial<LanguageChoice>) => setChoice((previous) => ({ ...previous, ...part }))
  const readAgain = () => setReadCount((count) => count + 1)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each return of the backend and each retry reads again.
  useEffect(() => {
    if (!usable) return
    let current = true
    const shown = getLanguage()
    const patience = setTimeout(() => change({ settled: true }), LONGEST_WAIT_MS)
    readPreferences()
      .then(
        // A language that was chosen in the meantime may be newer than this answer.
        (preferences) => {
          if (!current) return
          if (getLanguage() === shown) setChoice((previous) => applyPreferences(preferences, previous))
          else readAgain()
        },
        (error) => current && setChoice((previous) => withoutAnswer(previous, getLanguage(), describeApiError(error))),
      )
      .then(() => current && change({ settled: true }))
    return () => {
      current = false
      clearTimeout(patience)
    }
  }, [usable, readyRevision, readCount])

  async function continueSelection() {
    const { selected, busy, saveRefused, unsaved } = choice
    if (busy) return
    if (unsaved) {
      setLanguage(selected)
      change({ open: false })
      return
    }
    change({ busy: true, error: '' })
    try {
      await saveLanguage(selected)
      change({ open: false, busy: false })
    } catch (error) {
      if (saveRefused) {
        setLanguage(selected)
        pushNoticeToast(describeApiErrorNotice(error))
      }
      change({ open: !saveRefused, busy: false, saveRefused: true, error: describeSaveError(error, selected) })
    }
  }

  return {
    ...choice,
    select: (selected: Language) => change({ selected, error: '' }),
    continueSelection,
    retry() {
      change({ error: '' })
      readAgain()
    },
  }
}

/** Asks once more when there was no reply: a connection may fail while the page loads, and the dialog may have to wait. */
function readPreferences(): Promise<unknown> {
  return api.getPreferences().catch((error) => {
    if (isUnanswered(error)) return api.getPreferences()
    throw error
  })
}

function withoutAnswer(previous: LanguageChoice, selected: Language, error: string): LanguageChoice {
  // The operator has chosen for now, or is about to.
  if (previous.unsaved) return previous
  const asksAgain = !previous.readBlocked
  return { ...previous, open: true, readBlocked: asksAgain, unsaved: !asksAgain, selected, error }
}

/** Puts a confirmed language on the screen, and tells what the dialog shows. */
function applyPreferences(answer: unknown, previous: LanguageChoice): LanguageChoice {
  const preferences = asRecord(answer)
  const configured = firstPresent(preferences, 'language_configured', 'languageConfigured')
  const saved = isSupportedLanguage(preferences.language) ? preferences.language : null
  if (configured === false) {
    return { ...previous, open: true, readBlocked: false, unsaved: false, selected: 'en', error: '' }
  }
  if (configured === true && saved) {
    setLanguage(saved)
    return { ...previous, open: false, readBlocked: false, unsaved: false, error: '' }
  }
  const selected = saved ?? 'en'
  return withoutAnswer(previous, selected, translateForLanguage(selected, 'languageInit.readError'))
}

/** In the dialog's language: the page's own may be one that the operator can't read. */
function describeSaveError(error: unknown, language: Language): string {
  if (!(error instanceof ApiError)) return describeApiError(error)
  if (error.context.reason === 'preference_not_confirmed') {
    return translateForLanguage(language, 'languageInit.confirmError')
  }
  const key = `errors.code.${error.code}`
  const text = translateForLanguage(language, key)
  return text === key ? describeApiError(error) : text
}
