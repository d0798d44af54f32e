import { capitalised } from './sentences.ts'

/** A recogniser writes numbers as words. */
const NUMBER_WORD =
  '(?:one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|(?:thir|four|fif|six|seven|eigh|nine)teen|(?:twen|thir|for|fif|six|seven|eigh|nine)ty|hundred|thousand|million)'
/** With a bound on its parts: a pasted column of figures is searched from each of them. */
const NUMBER = `(?:\\d+(?:[,.]\\d+){0,4}|${NUMBER_WORD}(?:[ -](?:and )?${NUMBER_WORD}){0,9})`
const MONEY = '(?:euros?|dollars?|pounds?)'
const MONTH = '(?:january|february|march|april|may|june|july|august|september|october|november|december)'
const ORDINAL =
  '(?:\\d+(?:st|nd|rd|th)|(?:(?:twenty|thirty)[ -])?(?:first|second|third|fourth|fifth|sixth|seventh|eighth|ninth)|tenth|eleventh|twelfth|(?:thir|four|fif|six|seven|eigh|nine)teenth|twentieth|thirtieth)'

export const AMOUNT = new RegExp(`[$€£]${NUMBER}k?|\\b${NUMBER}(?: (?:thousand|million|grand)(?: ${MONEY})?|k| ${MONEY})\\b`, 'i')

/** A time that is still to come. */
const DATE = new RegExp(
  `\\b(?:to(?:day|morrow)|(?:next )?(?:mon|tues|wednes|thurs|fri)day|the week after next|(?:this|next) (?:afternoon|week|month|quarter|year)|(?:the )?(?:end|middle|beginning) of (?:(?:the |this |next )?(?:week|month|quarter|year)|${MONTH})|(?:in|within) ${NUMBER} (?:days|weeks|months)|(?:the )?${ORDINAL} of ${MONTH}|${MONTH} ${ORDINAL}|(?:before|by|in|until) (?:the )?(?:spring|summer|autumn|winter|christmas|easter|${MONTH}))\\b`,
  'i'
)

/** Any figure that tells something. */
export const FIGURE = new RegExp(`\\d|\\b(?!one\\b)${NUMBER_WORD}\\b|\\b(?:percent|half|twice)\\b`, 'i')

/** When something is to happen. A recogniser leaves feasts small, and the months that can be other words. */
export function dateIn(text: string): string | undefined {
  return text.match(DATE)?.[0].replace(/\b(march|may|christmas|easter)\b/, capitalised)
}

export function withoutDate(text: string): string {
  return text.replace(DATE, '')
}
