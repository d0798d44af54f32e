/*
 * Renders the gallery section for segmented controls and steppers, in their sizes, states and
 * widths. The step lists and segments are constants reused across the examples, so one set of data
 * can be compared in several layouts. Nothing here holds state: selected segments and step states
 * are fixed props.
 */
import { AppWindow, FileText, Monitor, Sparkles } from 'lucide-react'
import { SegmentedControl, Stepper, type StepperStep } from '../../index.ts'
import { Specimen } from '../specimen.tsx'

/**
 * The icons are elements created once, when the module loads, and shared by the controls below.
 * The last segment has no icon, so both kinds stand side by side.
 */
const segments = [
  { value: 'summary', label: 'Summary', icon: <Sparkles aria-hidden className="size-3.5" /> },
  { value: 'notes', label: 'Notes', icon: <FileText aria-hidden className="size-3.5" /> },
  { value: 'transcript', label: 'Transcript' }
]
/**
 * The last two steps leave `state` out, as steps that are still to come. The line breaks in the
 * labels go with `wrapLabels` in the first stepper.
 */
const analysis: StepperStep[] = [
  { label: 'Gathering\ncontexts', state: 'complete' },
  { label: 'Reading\ntranscript', state: 'current' },
  { label: 'Writing\nsummary' },
  { label: 'Finding\nnext steps' }
]
/**
 * The failed step is the only one with an `onClick`. Its handler is empty, as there is no upload
 * to repeat here.
 */
const upload: StepperStep[] = [
  { label: 'Recorded', sublabel: '42 minutes', state: 'complete' },
  { label: 'Exported', sublabel: '310 MB', state: 'complete' },
  { label: 'Upload failed', sublabel: 'No connection', state: 'error', onClick: () => {} },
  { label: 'Shared' }
]

/**
 * `as const` keeps the sizes as literal types, which the `size` prop can be checked against; plain
 * strings would be too wide. The boxes of fixed width, `w-72` and `w-36`, give a stepper less room
 * than it has beside them.
 */
export default function Steps() {
  return (
    <>
      <Specimen title="Segmented control">
        {(['xs', 'sm', 'default', 'lg', 'md', 'xl'] as const).map((size) => (
          <SegmentedControl key={size} aria-label="Meeting content" size={size} segments={segments} value="summary" />
        ))}
      </Specimen>
      <Specimen title="Its states">
        <SegmentedControl aria-label="View" />
        <SegmentedControl aria-label="Meeting content" size="sm" variant="outlined" segments={segments} value="notes" />
        <SegmentedControl aria-label="Meeting content" size="sm" segments={segments} value="notes" disabled />
        <SegmentedControl
          aria-label="What to record"
          size="sm"
          value="screen"
          segments={[
            { value: 'screen', label: 'Screen', icon: <Monitor aria-hidden className="size-3.5" /> },
            {
              value: 'window',
              label: 'Window',
              icon: <AppWindow aria-hidden className="size-3.5" />,
              disabled: true,
              disabledReason: 'No window is open',
              reasonAsTooltip: true
            }
          ]}
        />
      </Specimen>
      <Specimen title="Stepper" className="grid gap-8">
        <Stepper steps={analysis} wrapLabels centerAlignMiddleItems animateCurrent aria-label="Meeting analysis progress" />
        <Stepper steps={upload} />
        <div className="w-72">
          <Stepper steps={upload} />
        </div>
      </Specimen>
      <Specimen title="Minimized" className="grid gap-6">
        <Stepper steps={upload} variant="minimized" />
        <div className="w-36">
          <Stepper steps={analysis} autoSize animateCurrent />
        </div>
      </Specimen>
    </>
  )
}
