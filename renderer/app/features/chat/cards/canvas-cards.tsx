/*
 * Cards in an answer that open the canvas beside the chat, either on a document whose text came
 * with the tool call or on files that the assistant has put out. Both read what they show from the
 * tool's input and stay disabled while it streams. On a press they look up the active chat
 * instance, record the opening and hand the canvas store what it needs.
 */
import { ChevronRight, File, FileText, Folder } from 'lucide-react'
import { optionalString, type ChatToolPart } from '#packages/chat-core/model/index.ts'
import { cn } from '#packages/ui/index.ts'
import { useChatCanvasStore } from '../../chat-state/canvas/chat-canvas-store.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { selectActiveInstance } from '../../chat-state/chat-instances.ts'
import { trackCanvasOpened } from '../chat-events.ts'
import { normalizeOutputPath, splitFilePath } from '../message-text/output-path.ts'
import { RunningLabel } from '../steps/step-row.tsx'
import { fieldsOf, readGenUIString } from '../tools/tool-input.ts'
import { ChatLinkCard } from './chat-link-card.tsx'

interface CanvasCardProps {
  toolInvocation: ChatToolPart
  isStreaming: boolean
}

/** Opens a document that the assistant has written. */
export function CanvasReferenceCard({
  chatId,
  messageId,
  toolInvocation: { input, state },
  isStreaming
}: CanvasCardProps & { chatId: string | null; messageId: string }) {
  // The null test matters: without it, a card in a chat that has no id yet would look open
  // whenever no canvas is open.
  const isOpen = useChatCanvasStore(({ openChatId }) => openChatId !== null && openChatId === chatId)
  const title = readGenUIString(input, 'title') ?? 'Canvas'
  const content = optionalString(fieldsOf(input).content)

  const open = () => {
    // The stores are read at the moment of the press and not subscribed to, so the card does not
    // render again with each change of the active instance.
    const instance = selectActiveInstance(useChatInstanceStore.getState())
    // The card's own chat comes first. The active instance's chat stands in while the card has no
    // id, and with neither of them nothing opens or is recorded.
    const owner = chatId ?? instance?.chatId
    if (!instance || !owner || !content) return
    trackCanvasOpened({ chat_id: owner, message_id: messageId })
    const contentFormat = optionalString(fieldsOf(input).content_format)
    useChatCanvasStore.getState().openInlineCanvas({ instanceId: instance.instanceId, chatId: owner, title, content, contentFormat })
  }
  return (
    <ChatLinkCard
      icon={FileText}
      mark={ChevronRight}
      title={isStreaming ? <RunningLabel>{title}</RunningLabel> : title}
      description={state === 'output-error' ? 'This canvas could not be finished' : undefined}
      disabled={isStreaming || !content}
      onClick={open}
      className={cn(isOpen && !isStreaming && 'bg-secondary shadow-none')}
    />
  )
}

/** Opens a file or a folder that the assistant has made. */
export function PresentOutputFilesCard({ toolInvocation: { input }, isStreaming }: CanvasCardProps) {
  const path = readGenUIString(input, 'path')
  const kind = readGenUIString(input, 'kind')
  // Any kind but "directory", a missing one included, gets the file's icon and name.
  const [icon, unnamed] = kind === 'directory' ? [Folder, 'Folder'] : [File, 'File']
  const title = readGenUIString(input, 'title')

  const open = () => {
    // The empty object lets the lookup yield no active instance without throwing; the next line
    // then gives up.
    const { instanceId, chatId } = selectActiveInstance(useChatInstanceStore.getState()) ?? {}
    if (!path || !kind || !instanceId || !chatId) return
    const target = normalizeOutputPath(path)
    // A file opens the canvas at the folder part of its path with the file itself selected. A
    // folder is its own starting place, and nothing is selected.
    const place = kind === 'file' ? { initialPath: splitFilePath(target).dir, initialSelectedFilePath: target } : { initialPath: target }
    trackCanvasOpened({ chat_id: chatId })
    useChatCanvasStore.getState().openArtifactsCanvas({ instanceId, chatId, ...place })
  }
  return (
    <ChatLinkCard
      icon={icon}
      mark={ChevronRight}
      title={isStreaming ? <RunningLabel>{title ?? 'Preparing file…'}</RunningLabel> : (title ?? unnamed)}
      description={readGenUIString(input, 'description')}
      disabled={isStreaming || !path}
      onClick={open}
    />
  )
}
