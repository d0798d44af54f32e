/*
 * Lays out a row of steps and tells each one how to draw itself. The root measures its own width,
 * picks a variant and works out a layout for each step, which goes to `renderItem` together with
 * the step. The variant and the display flags travel by context instead, where the item finds the
 * variant and the dashed line finds whether to move. The width is 0 at first, so the first render
 * uses the wanted variant and a later one may change it.
 */
import { translate } from '#packages/i18n/index.ts'
import { Fragment, type ComponentProps, type ReactNode } from 'react'
import { cn } from '../cn.ts'
import { StepperContext, type StepperContextValue } from './stepper-context.ts'
import { StepperDotPrimitive, type StepState } from './stepper-dot.tsx'
import { StepperItem, type StepperItemProps, type StepperLayoutProps } from './stepper-item.tsx'
import { calculateLabelWidth, MIN_WIDTH_PER_ITEM, useContainerWidth } from './stepper-layout.ts'
import { StepperLinePrimitive } from './stepper-line.tsx'

export type StepperStep = Pick<StepperItemProps, 'state' | 'label' | 'sublabel' | 'disabled' | 'onClick' | 'renderDot' | 'renderLine'>

/**
 * `ref` is left out because the root attaches its own to measure the width, and one among the
 * other props would replace it.
 */
export interface StepperRootProps<Step> extends Omit<ComponentProps<'div'>, 'children' | 'ref'>, Partial<StepperContextValue> {
  steps: Step[]
  renderItem?: (step: Step, layout: StepperLayoutProps) => ReactNode
  /** The state of a step, which its line shows. */
  getStepState?: (step: Step) => StepState | undefined
  /** Chooses the variant by the room there is. */
  autoSize?: boolean
  /** The last label reaches back from its dot. */
  leftAlignLastItem?: boolean
  /** The labels between the first and the last are centred under their dots. */
  centerAlignMiddleItems?: boolean
}

/** How far something has come, as a row of steps. */
function StepperRoot<Step extends StepperStep>({
  steps,
  renderItem = defaultRenderItem,
  getStepState = ({ state }) => state,
  variant: wantedVariant = 'default',
  autoSize = false,
  leftAlignLastItem = true,
  centerAlignMiddleItems = false,
  wrapLabels = false,
  animateCurrent = false,
  className,
  ...props
}: StepperRootProps<Step>) {
  const [container, width] = useContainerWidth<HTMLDivElement>()
  const totalItems = steps.length
  const fits = width / totalItems >= MIN_WIDTH_PER_ITEM
  // Room decides only once there is a width and at least one step, which also keeps a division by
  // zero above from counting. Five steps on 180 pixels get 36 each and become minimized, whatever
  // `variant` says.
  const variant = autoSize && width > 0 && totalItems > 0 ? (fits ? 'default' : 'minimized') : wantedVariant

  // Of four steps, position 3 has no line and may have its label reach back, while only 1 and 2
  // can be centred. A sole step is also the last, but is not aligned that way.
  const layoutOf = (step: Step, position: number): StepperLayoutProps => {
    const isLastItem = position === totalItems - 1
    const isOnlyItem = totalItems === 1
    return {
      position,
      totalItems,
      labelMaxWidth: calculateLabelWidth(position, totalItems, width, centerAlignMiddleItems),
      isLastItem,
      isOnlyItem,
      leftAlign: isLastItem && leftAlignLastItem && !isOnlyItem,
      centerAlign: centerAlignMiddleItems && position > 0 && !isLastItem,
      showLine: !isLastItem,
      lineState: getStepState(step) ?? 'incomplete'
    }
  }

  return (
    <StepperContext value={{ variant, wrapLabels, animateCurrent }}>
      <div
        ref={container}
        role="group"
        aria-label={translate('pkg-ui:stepper.progressStepper', 'Progress stepper')}
        className={cn('flex w-full items-center', variant === 'minimized' && 'gap-1', className)}
        {...props}
      >
        {steps.map((step, position) => (
          <Fragment key={position}>{renderItem(step, layoutOf(step, position))}</Fragment>
        ))}
      </div>
    </StepperContext>
  )
}

function defaultRenderItem(
  { state, label, sublabel, disabled, onClick, renderDot, renderLine }: StepperStep,
  layout: StepperLayoutProps
): ReactNode {
  // `StepperItem` passes props it does not know on to its `div`, so the fields are picked by name
  // to keep a caller's extra ones out of the page.
  const step = { state, label, sublabel, disabled, onClick, renderDot, renderLine }
  return <StepperItem {...step} {...layout} />
}

/** Callers that draw their own steps find the parts here. */
export const Stepper = Object.assign(StepperRoot, {
  Item: Object.assign(StepperItem, { Dot: StepperDotPrimitive, Line: StepperLinePrimitive })
})
