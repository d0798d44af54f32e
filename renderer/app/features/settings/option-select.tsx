/*
 * Shows a labelled dropdown for a setting whose value is one of a fixed list of strings. The
 * caller owns the value: a choice goes out through onChange and shows once it comes back in as the
 * value prop.
 */
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#packages/ui/index.ts'

export interface SelectOption<Value extends string> {
  value: Value
  label: string
  description?: string
}

interface OptionSelectProps<Value extends string> {
  label: string
  options: readonly SelectOption<Value>[]
  value: Value
  onChange: (value: Value) => void
  className?: string
}

/** Chooses one of a setting's values, and never answers with any other. */
export function OptionSelect<Value extends string>({ label, options, value, onChange, className = 'w-68' }: OptionSelectProps<Value>) {
  return (
    <Select
      value={value}
      onValueChange={(chosen) => {
        // The select reports a plain string. Looking it up gives the narrow Value type without a
        // cast, and a string that matches no option is dropped.
        const option = options.find((candidate) => candidate.value === chosen)
        if (option) onChange(option.value)
      }}
    >
      <SelectTrigger aria-label={label} className={className}>
        <SelectValue />
      </SelectTrigger>
      <SelectContent align="end">
        {options.map((option) => (
          <SelectItem key={option.value} value={option.value} description={option.description}>
            {option.label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
