/*
 * Searches the CRM records of one type and offers the matches that are not chosen yet, sorted by
 * the label they show. The same search state, records and row drawing feed one of two frames: a
 * plain search list for use inside another popover, or a combobox that is open from the start.
 * Both hand only the record's id to the caller.
 */
import { Avatar, Combobox } from '#packages/ui/index.ts'
import { SearchCommand } from './search-command.tsx'
import { useCrmSearch, type CrmEntityType, type CrmRecord } from './use-crm-search.ts'
import { useDebouncedSearch } from './use-debounced-search.ts'

const PLACEHOLDER: Record<CrmEntityType, string> = {
  account: 'Search accounts...',
  contact: 'Search contacts...',
  pipeline: 'Search opportunities...'
}
/**
 * The avatar has its own words for the three record types, so a new type needs an entry here as
 * well as a placeholder.
 */
const AVATAR_TYPE = { account: 'company', contact: 'person', pipeline: 'opportunity' } as const

interface CRMEntitySearchSelectProps {
  entityType: CrmEntityType
  onSelect: (id: string) => void
  /** Records that are chosen already. */
  excludeIds?: readonly string[]
  initialSearch?: string
  /** For a place inside another popover. */
  inline?: boolean
}

/** Finds an account, a contact or an opportunity by a part of its name. */
export function CRMEntitySearchSelect({
  entityType,
  onSelect,
  excludeIds = [],
  initialSearch,
  inline = false
}: CRMEntitySearchSelectProps) {
  const { search, setSearch, debouncedSearch, isBehind } = useDebouncedSearch(initialSearch)
  const { records, isLoading } = useCrmSearch(entityType, debouncedSearch)
  // Filtering first yields a new array, so the sort, which works in place, leaves the hook's
  // `records` as they were.
  const offered = records.filter(({ id }) => !excludeIds.includes(id)).sort((one, other) => labelOf(one).localeCompare(labelOf(other)))
  const emptyText = debouncedSearch ? 'No results found' : 'Type to search...'
  const draw = (record: CrmRecord) => <RecordLine entityType={entityType} record={record} />

  if (inline)
    return (
      <SearchCommand
        search={search}
        onSearchChange={setSearch}
        placeholder={PLACEHOLDER[entityType]}
        isLoading={isLoading || isBehind}
        loadingLabel="Loading records"
        emptyText={emptyText}
        items={offered}
        onSelect={({ id }) => onSelect(id)}
      >
        {draw}
      </SearchCommand>
    )
  return (
    <Combobox
      open
      mode="single"
      showSearch
      disableLocalFilter
      hideChevron
      hideFooter
      searchValue={search}
      onSearchChange={setSearch}
      searchPlaceholder={PLACEHOLDER[entityType]}
      loading={isLoading || isBehind}
      emptyMessage={emptyText}
      options={offered.map((record) => ({ value: record.id, label: labelOf(record) }))}
      renderOption={({ value }) => {
        // The combobox knows only value and label, so the full record is looked up again by its
        // id. Nothing is drawn for a value that is no longer offered.
        const record = offered.find(({ id }) => id === value)
        return record && draw(record)
      }}
      onValueChange={([id]) => {
        // The selection arrives as an array. An empty one gives `undefined` here and is ignored.
        if (typeof id === 'string') onSelect(id)
      }}
    />
  )
}

/**
 * Serves for sorting as well as display, so both agree. An empty name falls through like a missing
 * one: a contact with only an email is listed under that email, and a record with neither as
 * "Unnamed".
 */
function labelOf({ display_name, primary_email }: CrmRecord): string {
  return display_name || primary_email || 'Unnamed'
}

function RecordLine({ entityType, record }: { entityType: CrmEntityType; record: CrmRecord }) {
  return (
    <Avatar
      size="xs"
      type={AVATAR_TYPE[entityType]}
      display_name={labelOf(record)}
      email={record.primary_email}
      website={record.official_website}
      description={entityType === 'contact' ? record.primary_email : undefined}
    />
  )
}
