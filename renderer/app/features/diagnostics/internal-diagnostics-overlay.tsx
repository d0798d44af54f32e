/*
 * Draws a status dot and, after a click on it, a full-window panel of diagnostics that can be
 * copied. The dot follows the published transcription state, while the panel follows the
 * registry's generation. The two are separate subscriptions, and the panel's exists only while it
 * is mounted. Copying turns the panel last drawn into text.
 */
import { Dialog } from 'radix-ui'
import { useState, useSyncExternalStore } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, cn, INTERNAL_DIAGNOSTICS_LAYER_CLASS, toast } from '#packages/ui/index.ts'
import { useJustCopied } from '../../base/clipboard/use-just-copied.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { windowButtonsReserve } from '../../base/top-bar/window-buttons-reserve.ts'
import { getDiagnosticsHudState, subscribeDiagnosticsHud } from './diagnostics-hud.ts'
import { formatClipboardText, type DiagnosticPanel } from './diagnostics-panel.ts'
import { assembleRegisteredDiagnosticsPanel, getDiagnosticsPanelGeneration, subscribeDiagnosticsPanel } from './diagnostics-registry.ts'

const INDICATOR_A11Y = {
  gateway: 'Transcription diagnostics, gateway transport',
  degraded: 'Transcription diagnostics, degraded transport',
  ended: 'Transcription diagnostics, ended capture'
}
const INDICATOR_CLASS = { gateway: 'bg-(--text-success)', degraded: 'bg-(--text-warning)', ended: 'bg-(--text-secondary)/30' }
const COPIED_MS = 2000

/** A dot that tells how the transcription is doing, and behind it all that the page knows about that. For the app's makers. */
export function InternalDiagnosticsOverlay() {
  // The state is a new one with every word that is said. The dot is drawn again only when it looks different.
  const visible = useSyncExternalStore(subscribeDiagnosticsHud, () => getDiagnosticsHudState().visible)
  // The snapshot is a string, which React compares by value. Selecting the whole state object
  // would draw again on each publish, since each one makes a new object.
  const indicator = useSyncExternalStore(subscribeDiagnosticsHud, () => getDiagnosticsHudState().indicator)
  const [isOpen, setIsOpen] = useState(false)
  // Stands after the hooks, which must run in the same order on every render. An open panel
  // outlives the dot: if `visible` turns false, just the button goes.
  if (!visible && !isOpen) return null
  // The layer spans the window, so `pointer-events-none` lets clicks through to the page. The dot
  // and the panel, which is rendered inside the layer without a portal, each turn pointer events
  // on again.
  return (
    <div data-diagnostics-overlay className={cn('pointer-events-none fixed inset-0', INTERNAL_DIAGNOSTICS_LAYER_CLASS)}>
      {visible && (
        <div className="absolute bottom-16 left-0 flex w-14 justify-center">
          <button
            type="button"
            aria-label={INDICATOR_A11Y[indicator]}
            onClick={() => setIsOpen(true)}
            className={cn('pointer-events-auto size-2.5 rounded-full', INDICATOR_CLASS[indicator])}
          />
        </div>
      )}
      <Dialog.Root open={isOpen} onOpenChange={setIsOpen}>
        {isOpen && <Panel />}
      </Dialog.Root>
    </div>
  )
}

/** It is put together only while it is open: during a recording it changes all the time. */
function Panel() {
  // Subscribes to the number and not to the assembled panel: a snapshot must stay equal between
  // changes, and a panel built anew on each read would make React render without end.
  const generation = useSyncExternalStore(subscribeDiagnosticsPanel, getDiagnosticsPanelGeneration)
  // Runs each contributor's `collect` during rendering, so those must be quick and free of side
  // effects. Passing the generation makes the "ticks" row show the number that this render was
  // made for.
  const panel = assembleRegisteredDiagnosticsPanel(generation)
  // An explicit undefined for `aria-describedby` tells Radix that the dialog has no description,
  // which keeps its warning away.
  return (
    <Dialog.Content aria-describedby={undefined} className="pointer-events-auto absolute inset-0 flex flex-col bg-primary outline-none">
      <header className="flex items-center gap-2 border-b py-2 pr-4" style={{ paddingLeft: windowButtonsReserve() }}>
        <Dialog.Title className="flex-1 text-small font-medium">{panel.title}</Dialog.Title>
        <CopyButton panel={panel} />
        <Dialog.Close asChild>
          <Button variant="ghost" aria-label={translate('desktop:diagnostics.close', 'Close diagnostics')}>
            {translate('shared:actions.close', 'Close')}
          </Button>
        </Dialog.Close>
      </header>
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- so that the keyboard can scroll it */}
      <div tabIndex={0} className="flex-1 overflow-y-auto p-3 text-caption tabular-nums outline-none select-text">
        <div className="columns-2xs gap-6 wrap-anywhere">
          {panel.sections.map(({ id, title, rows }) => (
            <section key={id} className="mb-4 break-inside-avoid">
              <h3 className="font-medium text-secondary uppercase">{title}</h3>
              {rows.map((row) => (
                <p key={row.id}>
                  {row.label}: {row.value}
                </p>
              ))}
            </section>
          ))}
        </div>
      </div>
    </Dialog.Content>
  )
}

function CopyButton({ panel }: { panel: DiagnosticPanel }) {
  const [isCopied, markCopied] = useJustCopied(COPIED_MS)
  // Marks the button as copied only once the write has succeeded. A failure ends in the toast here
  // and does not reach `detach`.
  const copy = async () => {
    try {
      await copyDiagnosticsToClipboard(formatClipboardText(panel))
      markCopied()
    } catch {
      toast({ variant: 'destructive', title: translate('desktop:diagnostics.copyFailed', 'Failed to copy diagnostics') })
    }
  }

  // The accessible name changes along with the visible text, so a screen reader also learns that
  // the copy worked.
  const label = isCopied
    ? translate('desktop:diagnostics.copied', 'Diagnostics copied')
    : translate('desktop:diagnostics.copy', 'Copy diagnostics')
  return (
    <Button
      variant="ghost"
      aria-label={label}
      onClick={() => detach(copy(), 'copy the diagnostics')}
      className={cn(isCopied && 'text-success')}
    >
      {isCopied ? translate('shared:actions.copied', 'Copied') : translate('shared:actions.copy', 'Copy')}
    </Button>
  )
}

/**
 * Where the browser offers no clipboard, this throws at once instead of rejecting; the caller's
 * `try` covers both.
 */
function copyDiagnosticsToClipboard(text: string): Promise<void> {
  return navigator.clipboard.writeText(text)
}
