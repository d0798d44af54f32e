/*
 * Pools the labels of all Zoom languages into one list for each purpose, once, when the module
 * loads. The lists hold folded text, so they can be compared only with text that went through the
 * same folding.
 */
import { fold } from './fold.ts'
import { ZOOM_LOCALES, type ZoomLocale } from './zoom-locales.ts'

const ZOOM_EXTRA_MEETING_WINDOW_CONTAINS = 'Zoom Webinar'
const ZOOM_SHOW_VIDEO_RENDER = 'Show video render'

/**
 * A locale may give one label or several, and flatMap levels both into one list. Folding doesn't
 * trim, so "Talking: %@" without its placeholder becomes "talking: " and keeps the space that
 * divides it from the name.
 */
const inEveryLanguage = (pick: (locale: ZoomLocale) => string | string[]) => ZOOM_LOCALES.flatMap(pick).map(fold)

/** Zoom's labels, folded. Which language it speaks is not known, so each is looked for in all of them. */
export const ZOOM_LABELS = {
  titleParts: [fold(ZOOM_EXTRA_MEETING_WINDOW_CONTAINS), ...inEveryLanguage((locale) => locale.meetingWindowContains)],
  titlePrefixes: inEveryLanguage((locale) => locale.meetingWindowPrefixes),
  titleSuffixes: inEveryLanguage((locale) => locale.meetingWindowSuffixes),
  activeSpeaker: inEveryLanguage((locale) => locale.activeSpeaker),
  audio: inEveryLanguage((locale) => locale.computerAudioPhrases),
  unmuted: inEveryLanguage((locale) => locale.computerAudioPhrases[0]),
  fixedStage: inEveryLanguage((locale) => locale.fixedStageMarkers),
  talkingPrefixes: inEveryLanguage((locale) => locale.talkingFormat.replace('%@', '')),
  compactControls: inEveryLanguage((locale) => locale.compactVideoControls),
  showVideoRender: fold(ZOOM_SHOW_VIDEO_RENDER),
  participantsList: inEveryLanguage((locale) => locale.participantsList),
  selfMarkers: inEveryLanguage((locale) => locale.selfMarkerWord + locale.selfMarkerClose)
}
