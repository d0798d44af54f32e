/** As in "1:05" and "1:02:05". */
export function formatDuration(seconds: number): string {
  // Rounding comes first, so that 59.6 carries over into "1:00" instead of ending as "0:60".
  const whole = Math.round(seconds)
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60]
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  // Minutes are padded only behind hours: 65 gives "1:05", and 3725 gives "1:02:05".
  return `${hours > 0 ? `${hours}:${twoDigits(minutes)}` : minutes}:${twoDigits(whole % 60)}`
}

export function formatRecordingStart(createdAt: string): string {
  return formatTime(createdAt, { dateStyle: 'medium', timeStyle: 'short' })
}

export function formatRecordingTime(createdAt: string): string {
  return formatTime(createdAt, { timeStyle: 'short' })
}

function formatTime(text: string, options: Intl.DateTimeFormatOptions): string {
  const time = new Date(text)
  // Without this check an unreadable text would be shown as "Invalid Date". An undefined locale
  // means the runtime's default.
  return Number.isNaN(time.getTime()) ? text : time.toLocaleString(undefined, options)
}
