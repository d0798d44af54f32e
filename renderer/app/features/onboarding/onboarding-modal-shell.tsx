/*
 * Draws the card that the first-run steps share: logo, title and description on top, the step's
 * content in the middle, its buttons at the bottom. It holds no state; what the buttons do is up
 * to the step that passes them in.
 */
import type { ReactNode } from 'react'
import { AnnouncedText, cn, KiroaLogoFull } from '#packages/ui/index.ts'
import { SetupBackdrop } from './setup-backdrop.tsx'

interface OnboardingModalShellProps {
  /**
   * Set on the heading and referred to by the section, which gets its accessible name that way. It
   * has to be unique in the page.
   */
  titleId: string
  title: string
  description: string
  width?: 'narrow' | 'wide'
  /**
   * Goes to the card itself, after the shell's own classes; the permissions step uses it for a
   * margin below the card.
   */
  className?: string
  /**
   * This is the part that scrolls when the window is too low, so the title and the buttons stay in
   * view.
   */
  children: ReactNode
  /** The buttons that lead on. */
  footer: ReactNode
}

/** The frame of a first-run step: one card in the middle of the window. */
export function OnboardingModalShell({
  titleId,
  title,
  description,
  width = 'narrow',
  className,
  children,
  footer
}: OnboardingModalShellProps) {
  return (
    <div className="relative flex h-full items-center justify-center bg-navigation p-6 pt-12">
      <SetupBackdrop />
      <section
        aria-labelledby={titleId}
        className={cn(
          'relative flex max-h-full w-full flex-col overflow-hidden rounded-container border bg-primary shadow-lg animate-float',
          width === 'wide' ? 'max-w-2xl' : 'max-w-lg',
          className
        )}
      >
        <header className="flex flex-col gap-1 px-6 pt-6 pb-5">
          {/* In a low window the step itself needs the room. */}
          <KiroaLogoFull width={28} height={28} className="mb-4 [@media(max-height:600px)]:hidden" />
          <h1 id={titleId} className="text-x-large font-medium text-balance">
            <AnnouncedText>{title}</AnnouncedText>
          </h1>
          <p className="text-table-cell text-secondary">{description}</p>
        </header>
        <div className="min-h-0 flex-1 overflow-y-auto px-6 pb-1">{children}</div>
        <footer className="flex flex-wrap justify-end gap-2 px-6 pt-5 pb-6">{footer}</footer>
      </section>
    </div>
  )
}
