/*
 * Gathers neighbouring entries of one speaker into turns in a single pass, keeping final and
 * interim text apart. It relies on the order it is given and does not sort.
 */
import { translate } from '#packages/i18n/index.ts'
import type { TranscriptDisplayEntry } from '#packages/transcript-view/index.ts'

/** What one speaker says until another speaks. */
export interface TranscriptTurn {
  key: string
  speaker: string
  at: number
  finalText: string
  interimText: string
}

export function toTurns(entries: readonly TranscriptDisplayEntry[]): TranscriptTurn[] {
  const turns: TranscriptTurn[] = []
  for (const [index, { speaker, isSelf, isFinal, text, at }] of entries.entries()) {
    const previous = entries[index - 1]
    if (!previous || previous.isSelf !== isSelf || previous.speaker !== speaker) {
      const label = isSelf ? translate('desktop:recordingNub.you', 'You') : speaker || translate('desktop:recordingNub.others', 'Others')
      turns.push({ key: `${turns.length}-${at}`, speaker: label, at, finalText: '', interimText: '' })
    }
    // There is a turn by now, since the first entry has no previous one and so starts one.
    const turn = turns.at(-1)!
    const part = isFinal ? 'finalText' : 'interimText'
    // The outer trim drops the space before the first words: "" and "Hi" give "Hi", then "there"
    // makes "Hi there".
    turn[part] = `${turn[part]} ${text.trim()}`.trim()
  }
  return turns
}
