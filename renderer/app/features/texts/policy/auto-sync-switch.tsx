import { useState } from 'react'
import { Switch } from '#packages/ui/index.ts'
import { AUTO_SYNC } from '../auto-sync.ts'
import { AutoSyncConfirmDialog } from './auto-sync-confirm-dialog.tsx'

interface AutoSyncSwitchProps {
  isOn: boolean
  disabled: boolean
  onChange: (isOn: boolean) => void
}

/** Turning it on has to be confirmed; turning it off has not. */
export function AutoSyncSwitch({ isOn, disabled, onChange }: AutoSyncSwitchProps) {
  const [isConfirming, setIsConfirming] = useState(false)
  return (
    <>
      <Switch
        aria-label={AUTO_SYNC.title}
        checked={isOn}
        disabled={disabled}
        onCheckedChange={(checked) => (checked ? setIsConfirming(true) : onChange(false))}
      />
      <AutoSyncConfirmDialog
        open={isConfirming}
        onCancel={() => setIsConfirming(false)}
        onConfirm={() => {
          setIsConfirming(false)
          onChange(true)
        }}
      />
    </>
  )
}
