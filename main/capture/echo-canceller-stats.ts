import * as z from 'zod'

const levelHistogramSchema = z.object({ minDb: z.int(), counts: z.array(z.int().nonnegative()) })

/** How many frames had which level: the first count is for those from `minDb` to 1 dB above it, and so on. */
export type LevelHistogram = z.infer<typeof levelHistogramSchema>

const optionalNumber = z.number().optional().catch(undefined)
const optionalHistogram = levelHistogramSchema.optional().catch(undefined)

const levelHistogramsSchema = z.object({
  farEndAttenuation: optionalHistogram,
  nearEndChange: optionalHistogram,
  farEndInputLevel: optionalHistogram,
  farEndOutputLevel: optionalHistogram,
  micLevel: optionalHistogram,
  doubleTalkChange: optionalHistogram
})

const statsSchema = z.object({
  framesProcessed: z.number().catch(0),
  framesDropped: z.number().catch(0),
  bypass: z.boolean().catch(false),
  inputSampleRate: z.number().catch(0),
  /** How much weaker the canceller makes the echo. */
  erleDb: optionalNumber,
  /** How much weaker the echo is than the sound that makes it. */
  erlDb: optionalNumber,
  delayMs: optionalNumber,
  divergentFilterFraction: optionalNumber,
  residualEchoLikelihood: optionalNumber,
  residualEchoLikelihoodRecentMax: optionalNumber,
  ioAllocations: optionalNumber,
  ...levelHistogramsSchema.shape
})

export const LEVEL_HISTOGRAM_KEYS = levelHistogramsSchema.keyof().options

/** Levels in dBFS, changes and attenuations in dB. */
export type LevelHistograms = z.infer<typeof levelHistogramsSchema>

/** What the echo canceller of the native module says of its work. */
export type EchoCancellerStats = z.infer<typeof statsSchema>

/** Keeps of the native module's answer what makes sense. */
export function normalizeEchoCancellerStats(raw: unknown): EchoCancellerStats {
  const stats = statsSchema.safeParse(raw)
  return stats.success ? stats.data : statsSchema.parse({})
}
