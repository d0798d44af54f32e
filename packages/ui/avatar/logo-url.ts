export interface LogoUrlOptions {
  website?: string
  /** Wins over the website. */
  companyName?: string
  /** Pixels. */
  size?: number
  format?: string
  retina?: boolean
  greyscale?: boolean
  theme?: string
  fallback?: string
}

/**
 * The address of a company's logo at the logo service; empty without a company, or in a build that names no service.
 * The build settings are VITE_LOGO_SERVICE_HOST and VITE_LOGO_SERVICE_KEY, the service's publishable key.
 */
export function getLogoUrl({ website, companyName, size, format, retina, greyscale, theme, fallback }: LogoUrlOptions): string {
  const { VITE_LOGO_SERVICE_HOST: host, VITE_LOGO_SERVICE_KEY: token = '' } = import.meta.env
  if (!host || (!website && !companyName)) return ''

  const query = new URLSearchParams({ token })
  for (const [key, value] of Object.entries({ size, format, retina, greyscale, theme, fallback })) {
    if (value !== undefined) query.append(key, String(value))
  }
  const path = companyName ? `name/${encodeURIComponent(companyName)}` : website!.replace(/^https?:\/\//, '')
  return `https://${host}/${path}?${query}`
}
