import * as z from 'zod'

export const HandleSchema = z.strictObject({ kind: z.enum(['email', 'phone']), value: z.string().min(1) })

/** An e-mail address in lower case or a number with its country code, which is 1 unless given. Null for anything else. */
export function normalizeHandle(handle: string | z.output<typeof HandleSchema>): string | null {
  const text = (typeof handle === 'string' ? handle : handle.value).trim()
  const isEmail = typeof handle === 'string' ? text.includes('@') : handle.kind === 'email'
  if (isEmail) return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text) ? text.toLowerCase() : null
  const number = text.replaceAll(/[\s().-]/g, '')
  if (/^\+[1-9]\d{7,14}$/.test(number)) return number
  return /^1?\d{10}$/.test(number) ? `+1${number.slice(-10)}` : null
}
