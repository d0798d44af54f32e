import { memo } from 'react'

/** Ends with a line, unless that line is very long itself. */
const PIECE = /.{1,10000}(?:[^\n]{0,10000}\n)?/gsu

/** A text as it is written. Only the pieces in view are laid out, so it may have megabytes. */
export const LongText = memo(function LongText({ text }: { text: string }) {
  return text.match(PIECE)?.map((piece, place) => (
    <div
      key={place}
      className="wrap-anywhere whitespace-pre-wrap not-first:[contain-intrinsic-height:auto_200lh] not-first:[content-visibility:auto]"
    >
      {piece}
    </div>
  ))
})
