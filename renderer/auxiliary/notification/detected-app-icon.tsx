/*
 * Chooses a picture by what `resolveDetectedBrowser` makes of the name: a drawn mark, a globe for
 * other browsers, or the provider icon when it finds no browser.
 */
import { Globe } from 'lucide-react'
import { cn, ConferencingProviderIcon } from '#packages/ui/index.ts'
import { resolveDetectedBrowser } from '#shared/meetings/detected-browsers.ts'

/** The program in which a call was noticed, by its name. */
export function DetectedAppIcon({ provider, className }: { provider?: string; className?: string }) {
  // Shared by the drawn marks and the globe, so that they carry the same label and default size.
  // The provider icon gets the caller's `className` alone.
  const picture = { role: 'img', 'aria-label': provider, className: cn('size-3.5 shrink-0 text-secondary', className) }
  switch (resolveDetectedBrowser(provider)) {
    case 'chrome':
      // One shape is turned by 0, 120 and 240 degrees about the centre (12, 12), and the circle
      // then covers the place where the three meet.
      return (
        <svg viewBox="0 0 24 24" {...picture}>
          {['#ea4335', '#fbbc04', '#34a853'].map((fill, third) => (
            <path key={fill} fill={fill} d="M2.5 6.5a11 11 0 0 1 19 0H12l-4.8 8.2Z" transform={`rotate(${third * 120} 12 12)`} />
          ))}
          <circle cx={12} cy={12} r={5} fill="#1a73e8" stroke="#fff" strokeWidth={1.2} />
        </svg>
      )
    case 'safari':
      return (
        <svg viewBox="0 0 24 24" {...picture}>
          <circle cx={12} cy={12} r={11} fill="#1e90f4" />
          <path fill="#ff3b30" d="m18.5 5.5-4.8 8.2-3.4-3.4Z" />
          <path fill="#fff" d="m5.5 18.5 4.8-8.2 3.4 3.4Z" />
        </svg>
      )
    case 'other':
      return <Globe {...picture} />
    case undefined:
      return <ConferencingProviderIcon provider={provider} className={className} />
  }
}
