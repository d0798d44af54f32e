/*
 * Shows form controls in their variants, sizes and states, one Specimen per kind. One string of
 * state feeds several text inputs through a shared props object: typing in one calls the setter,
 * the component renders again, and the others follow. The remaining controls mostly start from a
 * default value and are not tied to that state. Rows that compare variants or sizes map literal
 * lists, whose entries also serve as keys and often as labels.
 */
import { Search } from 'lucide-react'
import { useState, type ChangeEvent } from 'react'
import {
  Checkbox,
  Input,
  Label,
  RadioGroup,
  RadioGroupItem,
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
  SelectSeparator,
  SelectTrigger,
  SelectValue,
  Slider,
  Switch,
  Textarea
} from '../../index.ts'
import { Specimen } from '../specimen.tsx'

export default function Inputs() {
  // Shared by four inputs: the clearable title, the disabled one, the ghost one and the one that
  // fits its content. They therefore show the same text at all times.
  const [text, setText] = useState('Weekly review')
  // Holds value and onChange together because React treats an input with a value but no change
  // handler as read-only. Spreading the pair keeps the four inputs from drifting apart. The event
  // type names HTMLInputElement, so the handler is meant for inputs; the text areas below use
  // defaultValue or a placeholder instead.
  const bound = { value: text, onChange: (event: ChangeEvent<HTMLInputElement>) => setText(event.target.value) }
  // The automatic-height text sits in braces because a quoted JSX attribute does not turn \n into
  // a line break; as written it has four lines. Radio ids join variant and size, for example
  // gallery-dot-sm, which keeps all six unique on the page and lets each Label's htmlFor find its
  // own item. The two groups can reuse the same values since each RadioGroup has its own
  // defaultValue. In the first Select row, 'ghost' starts at 'mic', while 'default' gets undefined
  // and so has no starting choice beside its placeholder.
  return (
    <>
      <Specimen title="Input" className="grid grid-cols-2">
        <Input placeholder="Search meetings..." prefixIcon={<Search className="size-4 text-secondary" />} />
        <Input {...bound} clearable aria-label="Title" />
        <Input type="number" defaultValue={12} suffix="min" aria-label="Length" description="How long a reminder stays" />
        <Input defaultValue="Not an address" aria-invalid aria-label="E-mail" description="An invalid value" />
        <Input {...bound} disabled aria-label="Disabled" />
        <Input {...bound} variant="ghost" aria-label="Ghost" />
      </Specimen>
      <Specimen title="Sizes" className="grid grid-cols-4">
        {(['xs', 'sm', 'md', 'lg'] as const).map((size) => (
          <Input key={size} inputSize={size} placeholder={size} />
        ))}
      </Specimen>
      <Specimen title="As wide as its text">
        <Input {...bound} fitContent clearable aria-label="Title" />
      </Specimen>
      <Specimen title="Text area" className="grid grid-cols-2 items-start">
        <Textarea placeholder="Notes" />
        <Textarea variant="autoHeight" defaultValue={'Grows\nwith every\nline\nof text'} aria-label="Automatic height" />
        <Textarea variant="display" defaultValue="Reads as text until it is focused" aria-label="Display" />
        <Textarea variant="ghost" placeholder="Ask about this meeting" />
      </Specimen>
      <Specimen title="Checkbox">
        {(['default', 'rounded'] as const).map((variant) => (
          <span key={variant} className="flex gap-3">
            <Checkbox variant={variant} aria-label="Off" />
            <Checkbox variant={variant} aria-label="On" defaultChecked />
            <Checkbox variant={variant} aria-label="Some" checked="indeterminate" />
            <Checkbox variant={variant} aria-label="Disabled" disabled defaultChecked />
          </span>
        ))}
        <span className="flex items-center gap-2">
          <Checkbox id="gallery-agree" />
          <Label htmlFor="gallery-agree">With a label</Label>
        </span>
      </Specimen>
      <Specimen title="Radio buttons" className="gap-10">
        {(['check', 'dot'] as const).map((variant) => (
          <RadioGroup key={variant} defaultValue="default" aria-label={variant}>
            {(['default', 'sm', 'xs'] as const).map((size) => (
              <span key={size} className="flex items-center gap-2">
                <RadioGroupItem id={`gallery-${variant}-${size}`} variant={variant} size={size} value={size} />
                <Label htmlFor={`gallery-${variant}-${size}`}>{size}</Label>
              </span>
            ))}
          </RadioGroup>
        ))}
      </Specimen>
      <Specimen title="Switch">
        <Switch aria-label="Off" />
        <Switch aria-label="On" defaultChecked />
        <Switch aria-label="Small, off" size="sm" />
        <Switch aria-label="Small, on" size="sm" defaultChecked />
        <Switch aria-label="Disabled" disabled defaultChecked />
      </Specimen>
      <Specimen title="Slider" className="grid grid-cols-3">
        <Slider aria-label="Gain" defaultValue={[40]} />
        <Slider aria-label="Disabled" defaultValue={[40]} disabled />
        <div className="grid gap-4 rounded-card bg-sky-700 p-4">
          <Slider aria-label="Light" color="light" defaultValue={[40]} />
          <Slider aria-label="Dark" color="dark" defaultValue={[40]} />
        </div>
      </Specimen>
      <Specimen title="Select">
        {(['default', 'ghost'] as const).map((variant) => (
          <Select key={variant} defaultValue={variant === 'ghost' ? 'mic' : undefined}>
            <SelectTrigger variant={variant} className="w-52" aria-label={`Source, ${variant}`}>
              <SelectValue placeholder="Choose a source" />
            </SelectTrigger>
            <SelectContent>
              <SelectGroup>
                <SelectLabel>Sound</SelectLabel>
                <SelectItem value="mic">Microphone</SelectItem>
                <SelectItem value="system" description="What the computer plays">
                  System audio
                </SelectItem>
              </SelectGroup>
              <SelectSeparator />
              <SelectItem value="none" disabled>
                Nothing
              </SelectItem>
            </SelectContent>
          </Select>
        ))}
        {(['xs', 'sm', 'default', 'lg'] as const).map((size) => (
          <Select key={size} defaultValue="a">
            <SelectTrigger size={size} className="w-24" aria-label={size}>
              <SelectValue />
            </SelectTrigger>
            <SelectContent>
              <SelectItem value="a">{size}</SelectItem>
            </SelectContent>
          </Select>
        ))}
      </Specimen>
    </>
  )
}
