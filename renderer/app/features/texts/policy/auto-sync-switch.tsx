/*
 * A switch that reports "off" at once but puts a dialog before "on". Its checked state comes from
 * the parent alone, so it stays off while the dialog is open and after a cancel, and turns on only
 * when the parent passes the new value back.
 */
import { useState } from 'react'
import { ConfirmationDialog, Switch } from '#packages/ui/index.ts'
import { AUTO_SYNC } from '../auto-sync.ts'

interface AutoSyncSwitchProps {
  isOn: boolean
  disabled: boolean
  /**
   * Called with true only from the dialog's confirmation and with false straight from the switch.
   */
  onChange: (isOn: boolean) => void
}

/** Turning it on has to be confirmed; turning it off has not. */
export function AutoSyncSwitch({ isOn, disabled, onChange }: AutoSyncSwitchProps) {
  // Only whether the dialog is open; the setting itself isn't kept here.
  const [isConfirming, setIsConfirming] = useState(false)
  return (
    <>
      <Switch
        aria-label={AUTO_SYNC.title}
        checked={isOn}
        disabled={disabled}
        onCheckedChange={(checked) => (checked ? setIsConfirming(true) : onChange(false))}
      />
      <ConfirmationDialog
        open={isConfirming}
        title="Sync texts with all your CRM contacts?"
        description={
          <>
            <p>
              Kiroa will sync your one-to-one texts with people in your CRM from this Mac, including people you add later. New texts sync as
              they arrive. The first time someone texts you, Kiroa also brings in your earlier messages with them.
            </p>
            <ul className="mt-3 list-disc space-y-1 pl-5">
              <li>People on your exclusion list stay out.</li>
              <li>Exclusions set for your whole organization always apply.</li>
              <li>You can turn this off any time. Texts already in Kiroa stay.</li>
            </ul>
          </>
        }
        cancelLabel="Cancel"
        confirmLabel="Turn on automatic sync"
        onCancel={() => setIsConfirming(false)}
        onConfirm={() => {
          // Closes the dialog without waiting for the change to succeed, so a failure has to be
          // shown by the parent.
          setIsConfirming(false)
          onChange(true)
        }}
      />
    </>
  )
}
