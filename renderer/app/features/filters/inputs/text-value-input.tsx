/*
 * Keeps the text in local state while the user types and passes it to the parent with a delay, so
 * the filter is not changed at each keystroke.
 */
import { translate } from '#packages/i18n/index.ts'
import { Input, useFollowingState } from '#packages/ui/index.ts'
import { useDelayedCall } from './use-delayed-call.ts'

interface TextValueInputProps {
  value: string
  onChange: (text: string) => void
  disabled?: boolean
  className?: string
}

/** A text that is reported when the typing pauses or the box is left. */
export function TextValueInput({ value, onChange, ...props }: TextValueInputProps) {
  const [text, setText] = useFollowingState<string, string>(value, (given) => given)
  // Both paths share this one call: typing schedules it, and leaving the box flushes it.
  const report = useDelayedCall(onChange)
  const placeholder = translate('pkg-ui:textValueInput.placeholder', 'Enter text...')
  return (
    <Input
      {...props}
      value={text}
      placeholder={placeholder}
      title={text || placeholder}
      onChange={({ target }) => {
        // The box is controlled by this state, so it must change at once. Waiting for the delayed
        // report would hold back the typed letters.
        setText(target.value)
        report.schedule(target.value)
      }}
      onBlur={report.flush}
    />
  )
}
