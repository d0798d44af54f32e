/** Whether an element holds more than it shows. A pixel more is a matter of rounding. */
export function isOverflowing(
  element: Element,
  { axis = 'both', tolerance = 1 }: { axis?: 'x' | 'y' | 'both'; tolerance?: number } = {}
): boolean {
  const overflowsX = element.scrollWidth > element.clientWidth + tolerance
  const overflowsY = element.scrollHeight > element.clientHeight + tolerance
  return (axis !== 'y' && overflowsX) || (axis !== 'x' && overflowsY)
}
