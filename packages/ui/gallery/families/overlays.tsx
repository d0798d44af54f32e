/*
 * Shows what opens above the page: tooltips, popovers, menus, dialogs, a command palette and
 * toasts. Two ways of opening appear side by side. Some samples pair a trigger component with its
 * content and keep no state here, while others hold a boolean in useState and pass it down as open
 * with its setter as onOpenChange. Small local components own that state, so opening one sample
 * does not render the whole page again. The delete dialog and the command list are each written
 * once and used in two places.
 */
import { Copy, Pencil, Share, Trash2 } from 'lucide-react'
import { useState, type ComponentProps } from 'react'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
  Command,
  CommandDialog,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  CommandSeparator,
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
  Input,
  Kbd,
  Popover,
  PopoverContent,
  PopoverTrigger,
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
  toast,
  Tooltip,
  TooltipContent,
  TooltipTrigger
} from '../../index.ts'
import { Specimen } from '../specimen.tsx'

/**
 * Samples that need state are split off into components of their own, and this one calls no hooks.
 * That matters when adding to it: a useState here would render every specimen again on each
 * change.
 */
export default function Overlays() {
  // Toasts are raised by calling toast from a click handler, not by rendering an element, so this
  // tree holds no markup for them. The last one passes Infinity as its duration, where the others
  // leave duration out, and its action raises a second toast when clicked.
  return (
    <>
      <Specimen title="Tooltip">
        {(['top', 'right', 'bottom', 'left'] as const).map((side) => (
          <Tooltip key={side}>
            <TooltipTrigger asChild>
              <Button variant="outline">{side}</Button>
            </TooltipTrigger>
            <TooltipContent side={side}>Opens at the {side}</TooltipContent>
          </Tooltip>
        ))}
      </Specimen>
      <Specimen title="Popover">
        <Popover>
          <PopoverTrigger asChild>
            <Button variant="outline">Open popover</Button>
          </PopoverTrigger>
          <PopoverContent align="start" aria-label="Share">
            <div className="grid gap-3">
              <p className="text-secondary">Anyone in your team can open this link.</p>
              <Input readOnly value="https://example.com/m/42" aria-label="Link" />
            </div>
          </PopoverContent>
        </Popover>
      </Specimen>
      <Specimen title="Menu">
        <Menu />
      </Specimen>
      <Specimen title="Dialog">
        <SampleDialog />
        <SampleAlertDialog />
        <Palette />
      </Specimen>
      <Specimen title="Command list">
        <Command label="Commands" className="h-auto w-80 border">
          <CommandInput placeholder="Type a command" />
          <Commands />
        </Command>
      </Specimen>
      <Specimen title="Toasts">
        <Button variant="outline" onClick={() => toast({ title: 'Summary copied', variant: 'success' })}>
          Success
        </Button>
        <Button
          variant="outline"
          onClick={() =>
            toast({ title: 'Failed to start recording', description: 'The microphone is in use by another app.', variant: 'destructive' })
          }
        >
          Destructive
        </Button>
        <Button variant="outline" onClick={() => toast({ title: 'The disk is nearly full', variant: 'warning' })}>
          Warning
        </Button>
        <Button
          variant="outline"
          onClick={() =>
            toast({
              title: 'New transcript since your notes',
              description: 'Regenerate them to cover what you just recorded.',
              duration: Infinity,
              action: { label: 'Regenerate', onClick: () => toast({ title: 'Regenerating' }) }
            })
          }
        >
          With an action
        </Button>
      </Specimen>
    </>
  )
}

/**
 * The delete dialog is a sibling of DropdownMenu rather than a child of its content, so whether it
 * is rendered does not hang on the menu being open. Choosing Delete sets isDeleting, and the
 * dialog reports its closing through onOpenChange, which writes the same state.
 */
function Menu() {
  // Two radio groups, one in the submenu and one in the main menu, read and write this value, so
  // picking 'oldest' in either marks it in both. It has to equal the value of one of the radio
  // items, or neither group has a match.
  const [order, setOrder] = useState('newest')
  // Starts as true, so the checkbox item is ticked on first opening.
  const [showsVideos, setShowsVideos] = useState(true)
  // Has to return to false through onOpenChange before Delete can open the dialog again, since
  // setting true over true changes nothing.
  const [isDeleting, setIsDeleting] = useState(false)
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="outline">Open menu</Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start" className="w-56">
          <DropdownMenuItem>
            <Pencil /> Rename <Kbd className="ml-auto">R</Kbd>
          </DropdownMenuItem>
          <DropdownMenuItem>
            <Copy /> Copy link
          </DropdownMenuItem>
          <DropdownMenuItem disabled tooltipContent="Only its owner can share a meeting">
            <Share /> Share
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={() => setIsDeleting(true)}>
            <Trash2 /> Delete
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuCheckboxItem checked={showsVideos} onCheckedChange={setShowsVideos}>
            Show videos
          </DropdownMenuCheckboxItem>
          <DropdownMenuSub>
            <DropdownMenuSubTrigger inset>Order</DropdownMenuSubTrigger>
            <DropdownMenuSubContent>
              <DropdownMenuLabel>Order by</DropdownMenuLabel>
              <DropdownMenuRadioGroup value={order} onValueChange={setOrder}>
                <DropdownMenuRadioItem value="newest">Newest first</DropdownMenuRadioItem>
                <DropdownMenuRadioItem value="oldest">Oldest first</DropdownMenuRadioItem>
              </DropdownMenuRadioGroup>
            </DropdownMenuSubContent>
          </DropdownMenuSub>
          <DropdownMenuSeparator />
          <DropdownMenuRadioGroup value={order} onValueChange={setOrder}>
            <DropdownMenuRadioItem indicator="check" value="newest">
              Newest first
            </DropdownMenuRadioItem>
            <DropdownMenuRadioItem indicator="check" value="oldest">
              Oldest first
            </DropdownMenuRadioItem>
          </DropdownMenuRadioGroup>
        </DropdownMenuContent>
      </DropdownMenu>
      <DeleteDialog open={isDeleting} onOpenChange={setIsDeleting} />
    </>
  )
}

/**
 * Needs no useState: Dialog is given neither open nor onOpenChange, and DialogTrigger and
 * DialogClose sit inside it to open and close it. Cancel is the footer button wrapped in
 * DialogClose. The Select starts at 'read', which matches the item labelled "Can read".
 */
function SampleDialog() {
  return (
    <Dialog>
      <DialogTrigger asChild>
        <Button variant="outline">Open dialog</Button>
      </DialogTrigger>
      <DialogContent className="max-w-md">
        <DialogHeader>
          <DialogTitle>Share this meeting</DialogTitle>
          <DialogDescription>People with the link can read the notes and the summary.</DialogDescription>
        </DialogHeader>
        <Input placeholder="name@example.com" />
        <Select defaultValue="read">
          <SelectTrigger aria-label="Access">
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            <SelectItem value="read">Can read</SelectItem>
            <SelectItem value="write">Can edit</SelectItem>
          </SelectContent>
        </Select>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="ghost">Cancel</Button>
          </DialogClose>
          <Button>Share</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function SampleAlertDialog() {
  // Drives the dialog from an ordinary button, without a trigger component. The click can only set
  // true; the way back to false is the setter passed as onOpenChange.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button variant="outline" onClick={() => setIsOpen(true)}>
        Open alert dialog
      </Button>
      <DeleteDialog open={isOpen} onOpenChange={setIsOpen} />
    </>
  )
}

/**
 * Takes the same props as AlertDialog and spreads them, so the caller owns open and onOpenChange
 * and this function keeps no copy. Children written between the tags win over any children in
 * props, so a caller can't replace the text this way.
 */
function DeleteDialog(props: ComponentProps<typeof AlertDialog>) {
  return (
    <AlertDialog {...props}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Delete this meeting?</AlertDialogTitle>
          <AlertDialogDescription>Its notes, summary and transcript go with it. This can't be undone.</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>Cancel</AlertDialogCancel>
          <AlertDialogAction>Delete</AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}

function Palette() {
  const [isOpen, setIsOpen] = useState(false)
  // Lives here beside isOpen instead of in the dialog's content, and opening or closing sets
  // isOpen alone. The typed text therefore stays until the input reports a change through
  // setSearch.
  const [search, setSearch] = useState('')
  // Title and description are marked sr-only, which hides them from view but leaves them for
  // screen readers, so the dialog still has a name though it shows just a search field.
  return (
    <>
      <Button variant="outline" onClick={() => setIsOpen(true)}>
        Open command palette
      </Button>
      <CommandDialog open={isOpen} onOpenChange={setIsOpen} hideCloseButton>
        <DialogTitle className="sr-only">Commands</DialogTitle>
        <DialogDescription className="sr-only">Find a command by its name.</DialogDescription>
        <CommandInput placeholder="Search..." value={search} onValueChange={setSearch} clearable />
        <Commands />
      </CommandDialog>
    </>
  )
}

/**
 * Rendered both in the inline Command and in the CommandDialog of Palette, so an edit shows in
 * both. It brings the list but no input; each host places its own CommandInput before it.
 */
function Commands() {
  return (
    <CommandList>
      <CommandEmpty>Nothing found.</CommandEmpty>
      <CommandGroup heading="Meeting">
        <CommandItem>
          <Pencil /> Rename
        </CommandItem>
        <CommandItem>
          <Copy /> Copy link
        </CommandItem>
      </CommandGroup>
      <CommandSeparator />
      <CommandGroup heading="Danger">
        <CommandItem disabled>
          <Trash2 /> Delete
        </CommandItem>
      </CommandGroup>
    </CommandList>
  )
}
