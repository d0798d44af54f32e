/*
 * Lays out sample buttons in rows, one Specimen per theme, for viewing side by side. Many rows map
 * a literal list of variants or sizes to one element per entry, so the order of the list is the
 * order on the page; one-off cases such as loading, counts and links are written out by hand. Data
 * runs one way, from these literals into props. The component holds no state and passes no click
 * handlers, so what opens or closes is left to the components it shows.
 */
import { Archive, ChevronDown, Filter, Pencil, Plus, Trash2 } from 'lucide-react'
import {
  Button,
  Count,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  IconButton,
  ResponsiveToolbarButton,
  SplitButton
} from '../../index.ts'
import { Specimen } from '../specimen.tsx'

/**
 * Without "as const" the entries would widen to string and lose the literal types that a variant
 * prop can be checked against. The plain row and the disabled row both map this list, so a name
 * added here turns up in both. Each name is also the React key and the button's text, so names
 * must stay unique.
 */
const variants = ['default', 'destructive', 'outline', 'ghost', 'link', 'text'] as const
/**
 * Kept apart from the list above because the names differ: 'primary' and 'secondary' appear here
 * but not there. Four entries give four buttons that share an icon and a tooltip and differ in
 * variant alone.
 */
const iconVariants = ['primary', 'secondary', 'ghost', 'destructive'] as const

export default function Buttons() {
  // In the first split button, DropdownMenu encloses both the button pair and the menu content,
  // while DropdownMenuTrigger wraps the chevron alone, so the primary half stays outside the
  // trigger. The second pair has no menu around it. In the last row each of four sizes yields
  // three counts (7, 128 and 3 of 10), and the grouped 12345 brings the total to thirteen.
  return (
    <>
      <Specimen title="Variants">
        {variants.map((variant) => (
          <Button key={variant} variant={variant}>
            {variant}
          </Button>
        ))}
      </Specimen>
      <Specimen title="Disabled">
        {variants.map((variant) => (
          <Button key={variant} variant={variant} disabled>
            {variant}
          </Button>
        ))}
      </Specimen>
      <Specimen title="Sizes">
        {(['xs', 'sm', 'default', 'lg'] as const).map((size) => (
          <Button key={size} size={size}>
            <Plus /> {size}
          </Button>
        ))}
        <Button size="icon" variant="outline" aria-label="Edit">
          <Pencil />
        </Button>
      </Specimen>
      <Specimen title="Loading, counting, linking">
        <Button isLoading>Saving</Button>
        <Button isLoading variant="outline">
          Loading
        </Button>
        <Button variant="outline" count={3}>
          Filters
        </Button>
        <Button asChild variant="outline">
          <a href="#link">A link</a>
        </Button>
        <Button asChild variant="outline" disabled>
          <a href="#link">A link, disabled</a>
        </Button>
      </Specimen>
      <Specimen title="Icon buttons">
        {iconVariants.map((variant) => (
          <IconButton key={variant} variant={variant} icon={Trash2} tooltip="Delete" />
        ))}
        {(['lg', 'md', 'sm', 'xs'] as const).map((size) => (
          <IconButton key={size} variant="secondary" size={size} icon={Pencil} tooltip="Edit" />
        ))}
        <IconButton variant="secondary" icon={Archive} tooltip="Archive" isLoading />
        <IconButton variant="secondary" icon={Archive} tooltip="Archive" disabled />
        <IconButton variant="secondary" icon={Archive} tooltip="Archive, 12 waiting" count={12} />
      </Specimen>
      <Specimen title="Icon buttons with a popover">
        <IconButton variant="secondary" icon={Filter} aria-label="Filter" popoverContent="Opened by a click" />
        <IconButton
          variant="secondary"
          icon={Filter}
          aria-label="Filter on hover"
          popoverTrigger="hover"
          popoverContent={
            <div className="grid gap-3">
              <p>Opened by hovering, or by Space.</p>
              <Button size="sm">Apply</Button>
            </div>
          }
        />
      </Specimen>
      <Specimen title="Split button">
        <DropdownMenu>
          <SplitButton>
            <SplitButton.Primary variant="outline">Start recording</SplitButton.Primary>
            <DropdownMenuTrigger asChild>
              <SplitButton.Chevron variant="outline" aria-label="More ways to record" className="px-2">
                <ChevronDown />
              </SplitButton.Chevron>
            </DropdownMenuTrigger>
          </SplitButton>
          <DropdownMenuContent align="end">
            <DropdownMenuItem>Record a window</DropdownMenuItem>
            <DropdownMenuItem>Record the screen</DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
        <SplitButton>
          <SplitButton.Primary>Send</SplitButton.Primary>
          <SplitButton.Chevron aria-label="More ways to send" className="px-2">
            <ChevronDown />
          </SplitButton.Chevron>
        </SplitButton>
      </Specimen>
      <Specimen title="Toolbar buttons">
        <ResponsiveToolbarButton icon={Filter} label="Filters" />
        <ResponsiveToolbarButton icon={Filter} label="Filters" count={2} />
        <ResponsiveToolbarButton icon={Filter} label="Filters" iconOnly showTooltip />
      </Specimen>
      <Specimen title="Counts">
        {(['xs', 'sm', 'md', 'lg'] as const).map((size) => (
          <span key={size} className="flex items-center gap-1">
            <Count size={size} value={7} />
            <Count size={size} value={128} />
            <Count size={size} value={3} of={10} />
          </span>
        ))}
        <Count value={12345} grouped />
      </Specimen>
    </>
  )
}
