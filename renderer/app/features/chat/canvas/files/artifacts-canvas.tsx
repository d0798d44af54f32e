/*
 * Lets the user browse a chat's output folder and open a file in the same canvas. The canvas store
 * holds the current folder and the selected file; header and body both follow from these two, and
 * clicks write back to the store. The list comes from a query for the current folder, while an
 * open file is loaded by its preview.
 */
import { ArrowLeft, ArrowUp, ChevronRight, RefreshCw } from 'lucide-react'
import { Fragment } from 'react'
import { cn, IconButton } from '#packages/ui/index.ts'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { useChatCanvasStore } from '../../../chat-state/canvas/chat-canvas-store.ts'
import { ConversationSpinner } from '../../instance/load-states.tsx'
import { LoadFailure } from '../../surface/load-failure.tsx'
import { CanvasPanel } from '../canvas-panel.tsx'
import { FileList } from './file-list.tsx'
import { FilePreview } from './file-preview.tsx'
import { refreshArtifacts, useArtifactsList } from './file-queries.ts'
import { fileBasename, parentPath } from './output-files.ts'

/** The files that the assistant has written in a chat. */
export function ArtifactsCanvas({ chatId, onClose }: { chatId: string; onClose: () => void }) {
  const { mode, setCurrentPath, setSelectedFilePath } = useChatCanvasStore()
  // The store may hold another kind of canvas or none, and then the top folder stands in, so the
  // hooks below still get a valid path.
  const { currentPath: folder, selectedFilePath: file } = mode?.kind === 'artifacts' ? mode : { currentPath: '/', selectedFilePath: null }
  // Runs while a file is open as well, so the list is at hand on the way back. The spinning
  // refresh icon follows this query and not the file's.
  const { data, isError, isFetching, refetch } = useArtifactsList(chatId, folder)

  const look = { variant: 'ghost', size: 'md' } as const
  // An open file gets the way back to its list, a folder below the top the way up, and the top
  // folder "/" neither.
  const header = (
    <>
      {file && (
        <IconButton {...look} icon={ArrowLeft} tooltip="Back to file list" className="-ml-2" onClick={() => setSelectedFilePath(null)} />
      )}
      {!file && folder.length > 1 && (
        <IconButton {...look} icon={ArrowUp} tooltip="Go up" className="-ml-2" onClick={() => setCurrentPath(parentPath(folder))} />
      )}
      {file ? <h2 className="flex-1 truncate">{fileBasename(file)}</h2> : <PathBreadcrumb path={folder} onNavigate={setCurrentPath} />}
      <IconButton
        {...look}
        icon={RefreshCw}
        tooltip="Refresh"
        className={cn(isFetching && '*:animate-spin')}
        onClick={() => detach(refreshArtifacts(chatId), 'refresh the files')}
      />
    </>
  )
  // The file comes first, so a failed listing does not hide it. The error comes before the data,
  // as a query may keep old data after a failed refetch.
  const body = () => {
    if (file) return <FilePreview chatId={chatId} path={file} />
    if (isError) return <LoadFailure text="Failed to list directory" action="Try again" retry={refetch} />
    if (!data) return <ConversationSpinner />
    return <FileList entries={data.entries} currentPath={folder} onEnterFolder={setCurrentPath} onOpenFile={setSelectedFilePath} />
  }
  // A new contentKey resets the error boundary, so one file that cannot be drawn does not block
  // the next. Escape goes back one step: from a file to its list, from the list out of the canvas.
  return (
    <CanvasPanel
      header={header}
      contentKey={file ?? folder}
      onClose={onClose}
      onEscape={() => (file ? setSelectedFilePath(null) : onClose())}
    >
      {body()}
    </CanvasPanel>
  )
}

function PathBreadcrumb({ path, onNavigate }: { path: string; onNavigate: (path: string) => void }) {
  // "/a/b" gives a and b, shown after the root entry. The button at depth 1 leads to "/a", the one
  // at depth 0 to "/".
  const segments = path.split('/').filter(Boolean)
  return (
    <nav aria-label="Folder" className="flex min-w-0 flex-1 items-center gap-1">
      {['Artifacts', ...segments].map((name, depth) => (
        <Fragment key={depth}>
          {depth > 0 && <ChevronRight aria-hidden className="size-3 shrink-0 text-secondary" />}
          <button
            type="button"
            className="truncate text-secondary last:text-primary hover:text-primary"
            onClick={() => onNavigate(`/${segments.slice(0, depth).join('/')}`)}
          >
            {name}
          </button>
        </Fragment>
      ))}
    </nav>
  )
}
