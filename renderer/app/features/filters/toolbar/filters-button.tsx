import { ListFilter } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { ResponsiveToolbarButton, type ResponsiveToolbarButtonProps } from '#packages/ui/index.ts'

/** The filter control's tooltip while it has no label. */
export const FILTER_TOOLTIP = translate('pkg-ui:listViewToolbar.filter', 'Filter')

/** The face of the toolbar's filter control. A page can show it before it loads anything else of the filters. */
export function FiltersButton(props: Omit<ResponsiveToolbarButtonProps, 'icon' | 'label'>) {
  const label = translate('pkg-ui:listViewToolbar.filters', 'Filters')
  return <ResponsiveToolbarButton icon={ListFilter} label={label} data-testid="filter-trigger-button" {...props} />
}
