/*
 * Shows badges, key caps and spinners in rows, without state. Badge rows map lists to elements,
 * and the colour row reads its list from the library itself.
 */
import { Badge, Kbd, KbdGroup, PREDEFINED_COLOR_SCHEMES, Spinner } from '../../index.ts'
import { Specimen } from '../specimen.tsx'

/**
 * Mapped twice, plain and with a prefix; each name serves as key, variant and text.
 */
const variants = ['default', 'secondary', 'info', 'outline', 'success', 'warning', 'destructive'] as const

export default function Chips() {
  // The comparison with 'success' gives one badge of seven loading={true}. Schemes come from
  // Object.values, so one added to PREDEFINED_COLOR_SCHEMES appears without an edit here, provided
  // its value is unique, as it is the key.
  return (
    <>
      <Specimen title="Badges">
        {variants.map((variant) => (
          <Badge key={variant} variant={variant}>
            {variant}
          </Badge>
        ))}
      </Specimen>
      <Specimen title="With a dot">
        {variants.map((variant) => (
          <Badge key={variant} variant={variant} showPrefix loading={variant === 'success'}>
            {variant}
          </Badge>
        ))}
      </Specimen>
      <Specimen title="Colour schemes" className="gap-2">
        {Object.values(PREDEFINED_COLOR_SCHEMES).map(({ value, label }) => (
          <Badge key={value} variant={value} showPrefix>
            {label}
          </Badge>
        ))}
      </Specimen>
      <Specimen title="Sizes">
        {(['xs', 'sm', 'default', 'lg'] as const).map((size) => (
          <Badge key={size} size={size} variant="blue" showPrefix>
            {size}
          </Badge>
        ))}
      </Specimen>
      <Specimen title="Keys">
        <Kbd>Esc</Kbd>
        <KbdGroup>
          <Kbd>Ctrl</Kbd>
          <Kbd>K</Kbd>
        </KbdGroup>
      </Specimen>
      <Specimen title="Spinner">
        <Spinner />
        <Spinner className="size-6 text-secondary" />
      </Specimen>
    </>
  )
}
