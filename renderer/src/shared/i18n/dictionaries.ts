/*
 * Builds one flat dictionary per language when the module loads. Three catalogs give each error
 * code a name, and each language gives the same codes a message; every pair becomes two keys, and
 * the written texts are laid over them. A language whose catalog is not complete is then filled up
 * with English.
 */
import { cloudSignInErrorNames, deviceSetupErrorNames, workflowErrorNames } from './error_catalogs/names'
import { LANGUAGE_CONFIG, type Language, SUPPORTED_LANGUAGES } from './languages'
import { EN_WRITTEN } from './locales/en'
import * as enErrors from './locales/en/errorMessages'
import { FR_WRITTEN } from './locales/fr'
import * as frErrors from './locales/fr/errorMessages'
import { JA_WRITTEN } from './locales/ja'
import * as jaErrors from './locales/ja/errorMessages'
import { ZH_WRITTEN } from './locales/zh'
import * as zhErrors from './locales/zh/errorMessages'
import type { Dict } from './types'

/**
 * Takes its keys from the type of a name catalog, so a code listed there without a message is a
 * type error.
 */
type Messages<Names> = Readonly<Record<keyof Names, string>>

/**
 * The property names must match the exports of the `errorMessages` modules, which are passed in
 * whole.
 */
interface ErrorMessages {
  deviceSetupErrors: Messages<typeof deviceSetupErrorNames>
  workflowErrors: Messages<typeof workflowErrorNames>
  cloudSignInErrors: Messages<typeof cloudSignInErrorNames>
}

/** An error is found by its code and by its name. */
function errorTranslations(names: Readonly<Record<number, string>>, messages: Readonly<Record<number, string>>): Dict {
  // With the name "a.b" and the message "Text" for code 7, both "errors.code.7" and
  // "errors.name.a.b" lead to "Text".
  return Object.fromEntries(
    Object.entries(names).flatMap(([code, name]) => {
      // `Object.entries` turns the codes into strings. The cast relies on `ErrorMessages` having
      // asked for a message for each code.
      const message = messages[Number(code)] as string
      return [
        [`errors.code.${code}`, message],
        [`errors.name.${name}`, message],
      ]
    }),
  )
}

function translations(written: Dict, errors: ErrorMessages): Dict {
  // Where a key occurs twice, the later spread wins, also between the catalogs.
  return {
    ...errorTranslations(deviceSetupErrorNames, errors.deviceSetupErrors),
    ...errorTranslations(workflowErrorNames, errors.workflowErrors),
    ...errorTranslations(cloudSignInErrorNames, errors.cloudSignInErrors),
    // Last, because some codes have a longer text written out than their catalog holds.
    ...written,
  }
}

/**
 * Kept apart because it serves both as the English dictionary and as the filling for incomplete
 * ones.
 */
const EN_TRANSLATIONS = translations(EN_WRITTEN, enErrors)

const EXPLICIT_DICTIONARIES: Readonly<Record<Language, Dict>> = {
  zh: translations(ZH_WRITTEN, zhErrors),
  en: EN_TRANSLATIONS,
  ja: translations(JA_WRITTEN, jaErrors),
  fr: translations(FR_WRITTEN, frErrors),
}

/**
 * English comes first in the spread, so it stays only where the language has no text of its own.
 */
export const DICTS = Object.fromEntries(
  SUPPORTED_LANGUAGES.map((language) => [
    language,
    LANGUAGE_CONFIG[language].catalogStatus === 'complete'
      ? EXPLICIT_DICTIONARIES[language]
      : { ...EN_TRANSLATIONS, ...EXPLICIT_DICTIONARIES[language] },
  ]),
) as Readonly<Record<Language, Dict>>
