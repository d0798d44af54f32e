/*
 * Shows the components that arrange or frame content, from field lists and tabs to cards, progress
 * bars and scroll areas, one Specimen per kind. Nothing here keeps state: the tabs get a starting
 * value and the collapsible gets none, so later changes are up to those components. Variant rows
 * map literal lists, and sample text is fixed in the markup. The className on many Specimens sets
 * a layout for that row, such as a grid with gaps for items that should be stacked.
 */
import { ChevronDown, CircleAlert, Info } from 'lucide-react'
import {
  Alert,
  AlertDescription,
  AlertTitle,
  Breadcrumb,
  BreadcrumbDropdown,
  BreadcrumbItem,
  BreadcrumbLink,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator,
  Button,
  Card,
  CardContent,
  CardDescription,
  CardFooter,
  CardHeader,
  CardTitle,
  Collapsible,
  CollapsibleContent,
  CollapsibleTrigger,
  FieldList,
  FieldListItem,
  Progress,
  ScrollArea,
  Separator,
  Tabs,
  TabsContent,
  TabsList,
  TabsTrigger,
  TruncateText
} from '../../index.ts'
import { Specimen } from '../specimen.tsx'

/**
 * Tab values are made from the labels by toLowerCase, so 'Notes' becomes 'notes', which has to
 * equal both the defaultValue of Tabs and the value of TabsContent. Renaming that label without
 * changing the other two would leave the starting tab without a match. The variant is handed to
 * the list, each trigger and the content separately, so a new trigger needs it as well. The small
 * day and week tabs do the same with size, and have no content to switch.
 */
export default function Layout() {
  // The long Stage value is held on one line by whitespace-nowrap, so it runs wide instead of
  // wrapping. Among five alert variants, 'destructive' gets CircleAlert and the other four get
  // Info. Array.from with length 20 counts line from 0 to 19, shown as 1 to 20; the index is a
  // sound key because the list never changes order. With Tailwind's default spacing its 19 gaps of
  // 0.5rem take 9.5rem, already more than the 8rem of h-32, so there is something to scroll.
  return (
    <>
      <Specimen title="Field list" className="block max-w-md">
        <FieldList showDividers>
          <FieldListItem label="Owner" icon={Info} labelDescription="Who leads the deal" onRowClick={() => {}}>
            Ada Lovelace
          </FieldListItem>
          <FieldListItem
            label="Stage"
            overlayIdleContent={<ChevronDown className="size-4" />}
            overlayActions={<Button size="xs">Edit</Button>}
          >
            <span className="whitespace-nowrap">Waiting for the works council to agree</span>
          </FieldListItem>
          <FieldListItem label="Amount" error errorText="This is not a number">
            Soon
          </FieldListItem>
          <FieldListItem icon={Info} isLoading />
        </FieldList>
      </Specimen>
      <Specimen title="Tabs" className="grid gap-8">
        {(['default', 'underlined', 'compact'] as const).map((variant) => (
          <Tabs key={variant} defaultValue="notes">
            <TabsList variant={variant}>
              {['Notes', 'Summary', 'Transcript'].map((name) => (
                <TabsTrigger key={name} variant={variant} value={name.toLowerCase()}>
                  {name}
                </TabsTrigger>
              ))}
              <TabsTrigger variant={variant} value="video" disabled>
                Video
              </TabsTrigger>
            </TabsList>
            <TabsContent variant={variant} value="notes" className="py-2 text-secondary">
              The notes.
            </TabsContent>
          </Tabs>
        ))}
        <Tabs defaultValue="day">
          <TabsList size="sm" className="w-fit">
            <TabsTrigger size="sm" value="day">
              Day
            </TabsTrigger>
            <TabsTrigger size="sm" value="week">
              Week
            </TabsTrigger>
          </TabsList>
        </Tabs>
      </Specimen>
      <Specimen title="Alerts" className="grid gap-3">
        {(['default', 'info', 'success', 'warning', 'destructive'] as const).map((variant) => (
          <Alert key={variant} variant={variant}>
            {variant === 'destructive' ? <CircleAlert /> : <Info />}
            <AlertTitle>Your microphone is muted</AlertTitle>
            <AlertDescription>
              <p>The others can't hear you, and the transcript has only their side.</p>
            </AlertDescription>
          </Alert>
        ))}
        <Alert>
          <AlertDescription>Without an icon or a title.</AlertDescription>
        </Alert>
      </Specimen>
      <Specimen title="Card">
        <Card className="w-80">
          <CardHeader>
            <CardTitle>Discovery call</CardTitle>
            <CardDescription>Tomorrow at 10:00, with four people</CardDescription>
          </CardHeader>
          <CardContent>They asked for prices and a trial.</CardContent>
          <CardFooter>
            <Button size="sm">Prepare</Button>
          </CardFooter>
        </Card>
      </Specimen>
      <Specimen title="Breadcrumb">
        <Breadcrumb>
          <BreadcrumbList>
            <BreadcrumbItem>
              <BreadcrumbLink href="#meetings">Meetings</BreadcrumbLink>
            </BreadcrumbItem>
            <BreadcrumbSeparator />
            <BreadcrumbItem>
              <BreadcrumbDropdown>This week</BreadcrumbDropdown>
            </BreadcrumbItem>
            <BreadcrumbSeparator />
            <BreadcrumbItem>
              <BreadcrumbPage>Discovery call</BreadcrumbPage>
            </BreadcrumbItem>
          </BreadcrumbList>
        </Breadcrumb>
      </Specimen>
      <Specimen title="Progress" className="grid gap-3">
        <Progress aria-label="Nothing" />
        <Progress aria-label="Upload" value={40} />
        <Progress aria-label="Done" value={100} indicatorClassName="bg-(--text-success)" />
      </Specimen>
      <Specimen title="Separator">
        <span className="flex h-5 items-center gap-3">
          Notes <Separator orientation="vertical" /> Summary
        </span>
        <Separator />
      </Specimen>
      <Specimen title="Collapsible">
        <Collapsible>
          <CollapsibleTrigger asChild>
            <Button variant="ghost" size="sm">
              Details <ChevronDown />
            </Button>
          </CollapsibleTrigger>
          <CollapsibleContent className="p-2.5 text-secondary">Unfolded.</CollapsibleContent>
        </Collapsible>
      </Specimen>
      <Specimen title="Scroll area">
        <ScrollArea type="always" className="h-32 w-64 rounded-card border">
          <ol className="grid gap-2 p-4">
            {Array.from({ length: 20 }, (_, line) => (
              <li key={line}>Line {line + 1} of the transcript</li>
            ))}
          </ol>
        </ScrollArea>
      </Specimen>
      <Specimen title="Cut text" className="grid gap-2">
        <TruncateText maxWidth={220} text="This title is far too long for the place that it has been given" />
        <TruncateText maxWidth={220} text="This one fits" />
      </Specimen>
    </>
  )
}
