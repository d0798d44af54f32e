/*
 * Lists the entries of one folder as rows to click, or a notice when there are none. A click joins
 * the entry's name to the current folder and hands the full path to the callback for folders or
 * for files; the list itself keeps no state.
 */
import { File, FileCode, FileSpreadsheet, FileText, Folder } from 'lucide-react'
import type { StoredFile } from '#packages/openapi-client/operations/index.ts'
import { cn } from '#packages/ui/index.ts'
import { SIDEBAR_ROW } from '../../../../base/navigation/sidebar-row.ts'
import { FileNotice } from './file-notice.tsx'
import { fileExtension, joinPath } from './output-files.ts'

/**
 * The extensions are arrays, so includes compares whole ones; in a plain string "s" would be found
 * within "ts".
 */
const FILE_ICONS = [
  { icon: FileSpreadsheet, extensions: ['csv', 'tsv'] },
  { icon: FileText, extensions: ['md', 'mdx', 'txt'] },
  { icon: FileCode, extensions: 'html htm js jsx ts tsx mjs cjs py rb go rs java json yaml yml sh sql cpp c h'.split(' ') }
]

interface FileListProps {
  entries: StoredFile[]
  currentPath: string
  onEnterFolder: (path: string) => void
  onOpenFile: (path: string) => void
}

export function FileList({ entries, currentPath, onEnterFolder, onOpenFile }: FileListProps) {
  if (entries.length === 0) return <FileNotice title="No files yet">Files Kiroa creates in this conversation will show up here.</FileNotice>
  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-1">
      {entries.map(({ name, is_directory }) => {
        // The folder test comes first, so a folder named data.csv keeps the folder icon and is
        // entered, not opened.
        const Icon = is_directory ? Folder : iconForFile(name)
        const open = is_directory ? onEnterFolder : onOpenFile
        return (
          <button
            key={name}
            type="button"
            data-active={false}
            className={cn(SIDEBAR_ROW, 'h-8 w-full')}
            onClick={() => open(joinPath(currentPath, name))}
          >
            <Icon aria-hidden />
            <span className="truncate">{name}</span>
          </button>
        )
      })}
    </div>
  )
}

/**
 * Report.CSV gives "csv" and the spreadsheet icon; a name without a dot gives an empty extension,
 * which no group holds, and gets the plain file icon.
 */
function iconForFile(name: string) {
  return FILE_ICONS.find(({ extensions }) => extensions.includes(fileExtension(name)))?.icon ?? File
}
