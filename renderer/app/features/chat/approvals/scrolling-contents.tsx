import { ChevronDown } from 'lucide-react'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { Button } from '#packages/ui/index.ts'

/** Less than any line of text. */
const TOLERANCE_PX = 8

/** The part of a card that scrolls. As long as its end is out of sight it says so: nobody is to decide on what they take for the whole. */
export function ScrollingContents({ children }: { children: ReactNode }) {
  const area = useRef<HTMLDivElement>(null)
  const contents = useRef<HTMLDivElement>(null)
  const [isMoreBelow, setIsMoreBelow] = useState(false)
  const look = () => {
    const { scrollHeight, scrollTop, clientHeight } = area.current!
    setIsMoreBelow(scrollHeight - scrollTop - clientHeight > TOLERANCE_PX)
  }
  useEffect(() => {
    const sizes = new ResizeObserver(look)
    sizes.observe(area.current!)
    sizes.observe(contents.current!)
    return () => sizes.disconnect()
  }, [])
  const scrollOn = () => area.current?.scrollBy({ top: area.current.clientHeight * 0.8, behavior: 'smooth' })
  return (
    <div className="relative flex min-h-0 flex-col has-[>*>:empty]:hidden">
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the arrow keys scroll it */}
      <div ref={area} tabIndex={0} onScroll={look} className="max-h-[50vh] min-h-0 overflow-y-auto">
        <div ref={contents} className="flex flex-col gap-2">
          {children}
        </div>
      </div>
      {isMoreBelow && (
        <Button
          variant="outline"
          size="xs"
          onClick={scrollOn}
          className="absolute bottom-1 left-1/2 -translate-x-1/2 rounded-full shadow-md"
        >
          <ChevronDown aria-hidden />
          More below
        </Button>
      )}
    </div>
  )
}
