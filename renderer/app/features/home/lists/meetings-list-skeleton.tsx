/*
 * Draws grey placeholder rows in groups, three and then two by default, with a thumbnail if asked.
 * The outer element is marked busy, and the shapes are hidden from screen readers.
 */
import { Skeleton } from '#packages/ui/index.ts'

/**
 * Both lists are read at `group + row`, wrapping at their own length. The first row of the second
 * group has index 1, so 288 and 80; index 4 gives 160 and wraps to 96.
 */
const TITLE_WIDTHS = [224, 288, 192, 256, 160]
const META_WIDTHS = [96, 80, 112, 96]

/** Stands for a list of meetings while it loads. */
export function MeetingsListSkeleton({
  withThumbnail = false,
  rowsPerGroup = [3, 2]
}: {
  withThumbnail?: boolean
  rowsPerGroup?: number[]
}) {
  return (
    <div aria-busy aria-live="polite" className="divide-y transition-opacity duration-300 starting:opacity-0">
      {rowsPerGroup.map((rows, group) => (
        <div key={group} aria-hidden className="py-3">
          <Skeleton className="mb-1 h-3 w-16" />
          {Array.from({ length: rows }, (_, row) => (
            <div key={row} className="flex items-center gap-3 py-2">
              {withThumbnail && <Skeleton className="h-13 w-22" />}
              <div className="flex flex-1 flex-col gap-1.5">
                <Skeleton className="h-3.5" style={{ width: TITLE_WIDTHS[(group + row) % TITLE_WIDTHS.length] }} />
                <Skeleton className="h-3" style={{ width: META_WIDTHS[(group + row) % META_WIDTHS.length] }} />
              </div>
              <Skeleton className="size-7 rounded-full" />
            </div>
          ))}
        </div>
      ))}
    </div>
  )
}
