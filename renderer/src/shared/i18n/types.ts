import type { EN_WRITTEN } from './locales/en'

/** The texts of one language by key. */
export type Dict = Readonly<Record<string, string>>

type WrittenTexts = typeof EN_WRITTEN

/** A key that is known while the code is written. */
export type TranslationKey = keyof WrittenTexts

export type TranslationValues = Readonly<Record<string, string | number | null | undefined>>

type PlaceholderNames<Text extends string> = Text extends `${string}{${infer Name}}${infer Rest}`
  ? Name | PlaceholderNames<Rest>
  : never

type ValuesOf<Key extends TranslationKey> = [PlaceholderNames<WrittenTexts[Key]>] extends [never]
  ? []
  : [values: Readonly<Record<PlaceholderNames<WrittenTexts[Key]>, string | number>>]

/** A key with a part that is only known at run time. A fixed text is none, so a misspelt key does not pass as one. */
type ComposedKey<Key extends string> =
  Record<never, never> extends Record<Key, true> ? Key : 'a key without a text, or one whose placeholders are missing'

export interface Translator {
  <Key extends TranslationKey>(key: Key, ...values: ValuesOf<Key>): string
  <Key extends string>(key: ComposedKey<Key>, values?: TranslationValues): string
}
