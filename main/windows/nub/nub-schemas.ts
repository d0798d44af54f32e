/*
 * Checks bounds read back from the settings and messages that pages send, before the nub acts on
 * them. The strict objects refuse unknown keys, whereas the plain bounds object drops them.
 */
import * as z from 'zod'
import { RECORDING_NUB_HOST_HEIGHT, RECORDING_NUB_HOST_WIDTH } from '#shared/windows/recording-nub.ts'

const text = (min: number, max: number) => z.string().check(z.minLength(min), z.maxLength(max))
const length = z.number().check(z.positive())

export const storedBoundsSchema = z.object({ x: z.number(), y: z.number(), width: length, height: length })

/**
 * These count from the window's corner, so unlike stored bounds they may not be negative or reach
 * past the nub's size.
 */
const interactiveRectSchema = storedBoundsSchema.check(
  z.refine(
    ({ x, y, width, height }) => x >= 0 && y >= 0 && x + width <= RECORDING_NUB_HOST_WIDTH && y + height <= RECORDING_NUB_HOST_HEIGHT
  )
)

export const recordingNubInteractiveRectsSchema = z.array(interactiveRectSchema).check(z.maxLength(8))

export const recordingNubTranscriptHoverSchema = z.strictObject({ inside: z.boolean(), surface: z.enum(['transcript', 'video']) })

/**
 * An empty preview passes the length check but fails the pattern; no preview is null or a key left
 * out.
 */
export const recordingNubVideoStateSchema = z.strictObject({
  meetingId: text(1, 256),
  status: z.nullable(z.enum(['ready', 'recorded', 'off', 'error', 'starting', 'recording', 'stopping'])),
  sourceKind: z.optional(z.enum(['window', 'screen'])),
  sourceName: z.optional(text(0, 256)),
  previewDataUrl: z.nullish(text(0, 262_144).check(z.regex(/^data:image\/jpeg;base64,[A-Za-z0-9+/]+={0,2}$/))),
  awaitingSource: z.optional(z.boolean())
})

export const chooseSchema = z.strictObject({ sourceId: text(1, 512) })
