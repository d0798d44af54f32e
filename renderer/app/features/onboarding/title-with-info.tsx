import { Info } from 'lucide-react'
import { Tooltip, TooltipContent, TooltipTrigger } from '#packages/ui/index.ts'

export interface TitleWithInfoProps {
  title: string
  /** Why a permission is asked for, shown on demand. The label names the button. */
  info?: { label: string; text: string } | undefined
}

/** The title of a row that asks for a permission. */
export function TitleWithInfo({ title, info }: TitleWithInfoProps) {
  return (
    <div className="flex items-center gap-1.5">
      <span className="text-table-cell font-medium">{title}</span>
      {info && (
        <Tooltip>
          <TooltipTrigger aria-label={info.label} className="rounded-full text-secondary hover:text-primary">
            <Info aria-hidden className="size-3.5" />
          </TooltipTrigger>
          <TooltipContent>{info.text}</TooltipContent>
        </Tooltip>
      )}
    </div>
  )
}
