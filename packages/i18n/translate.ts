import { createInstance } from 'i18next'

/** Values for the blanks of a text: `{ name: 'Ada' }` fills `{{name}}`. */
export type TextValues = Record<string, string | number>

const texts = createInstance()
void texts.init({
  lng: 'en',
  // Nothing is loaded, so texts are ready at once, also for tables that look theirs up while the program starts.
  initAsync: false,
  resources: {},
  // What shows a text escapes it itself.
  interpolation: { escapeValue: false }
})

/** The text of a key. Each call brings the English text, which holds wherever the user's language has none. */
export function translate(key: string, english: string, values?: TextValues): string {
  return texts.t(key, { ...values, defaultValue: english })
}

/** The text of a key in the form that fits a count, which also fills `{{count}}`. */
export function translatePlural(key: string, count: number, english: { one: string; other: string }, values?: TextValues): string {
  return texts.t(key, { ...values, count, defaultValue_one: english.one, defaultValue_other: english.other })
}
