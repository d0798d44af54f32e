/*
 * Draws one chat as a row that turns into a text field while its title is edited. The row reads
 * its highlight and badge from the chat instance store and sends changes through the chat actions.
 * Renaming crosses all three components: the menu notes the wish, its closing switches the row to
 * the field, and the field's loss of focus hands the title back.
 */
import { Ellipsis, Pencil, Pin, PinOff, Trash2 } from 'lucide-react'
import { memo, useRef, useState } from 'react'
import {
  Badge,
  cn,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  IconButton,
  Input,
  isComposing,
  toast
} from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { SIDEBAR_ROW } from '../../../base/navigation/sidebar-row.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { selectActiveInstance } from '../../chat-state/chat-instances.ts'
import { findFastMeetingQAChatThread } from '../../chat-state/meeting-chat-index-store.ts'
import { useChatActions } from './use-chat-actions.ts'

/**
 * The null for read lets the ?? in the row fall through to the date, so a date shows only when
 * there is nothing to tell.
 */
const STATUS_BADGES = {
  action_needed: <Badge variant="warning">Action needed</Badge>,
  unread: <Badge variant="warning">Unread</Badge>,
  streaming: <Badge variant="info">Running…</Badge>,
  read: null
}

export interface ChatHistoryRowProps {
  chatId: string
  title: string | null | undefined
  dateText: string
  isStarred: boolean
  density?: 'default' | 'compact'
  onSelect: (chatId: string, title: string | null | undefined) => void
}

/** A chat in any list: opens it, tells how it stands, and offers to pin, rename and delete it. */
export const ChatHistoryRow = memo(function ChatHistoryRow({ chatId, title, dateText, isStarred, density, onSelect }: ChatHistoryRowProps) {
  // Both selectors return plain values, so a change in the store redraws only the rows whose own
  // value has changed.
  const isActive = useChatInstanceStore((chats) => selectActiveInstance(chats)?.chatId === chatId)
  const status = useChatInstanceStore((chats) => chats.chatNotifyStatus[chatId] ?? 'read')
  const { renameChat } = useChatActions()
  const [isEditing, setIsEditing] = useState(false)
  // Stands in for display only: onSelect still gets the title as it came, even when that is null.
  const shownTitle = title || 'Untitled chat'
  const height = density === 'compact' ? 'h-7' : 'h-8'

  const endEditing = (newTitle: string) => {
    setIsEditing(false)
    // An empty title means that the user gave up, and an unchanged one needs no request. The
    // comparison is with the shown title, so leaving 'Untitled chat' as it is does not store those
    // words as a name.
    if (newTitle && newTitle !== shownTitle) detach(renameChat(chatId, newTitle), 'rename a chat')
  }

  if (isEditing) return <TitleField title={shownTitle} className={height} onEnd={endEditing} />
  return (
    <div data-active={isActive} className={cn(SIDEBAR_ROW, height, 'group/chat shrink-0 gap-1.5 has-focus-visible:border-focus')}>
      <button
        type="button"
        aria-label={`Open chat: ${shownTitle}`}
        className="own-direction h-full min-w-0 flex-1 truncate text-left outline-none"
        onClick={() => onSelect(chatId, title)}
      >
        {shownTitle}
      </button>
      {isStarred && <Pin role="img" aria-label="Pinned" className="size-3!" />}
      <span className="flex shrink-0 text-caption text-secondary group-focus-within/chat:hidden group-hover/chat:hidden group-has-aria-expanded/chat:hidden">
        {STATUS_BADGES[status] ?? dateText}
      </span>
      <ChatActions chatId={chatId} isStarred={isStarred} onRename={() => setIsEditing(true)} />
    </div>
  )
})

function ChatActions({ chatId, isStarred, onRename }: { chatId: string; isStarred: boolean; onRename: () => void }) {
  const { deleteChat, toggleStar } = useChatActions()
  // A quick question about a meeting is kept on this device, so it can be renamed but not pinned
  // or deleted from here.
  const isOnBackend = !findFastMeetingQAChatThread(chatId)
  // A ref, because the wish alone must not redraw anything. It needs no reset: renaming puts the
  // field in place of the row, and this component goes with it.
  const wantsRename = useRef(false)
  // deleteChat rejects without telling the user, unlike the other two actions, so the toast is
  // raised here.
  const remove = () =>
    deleteChat(chatId).catch(() =>
      toast({ variant: 'destructive', title: "Couldn't delete chat", description: 'Something went wrong. Please try again.' })
    )
  // The field comes once the menu has let go of the focus, whose loss would end the editing.
  const afterClosing = (event: Event) => {
    // Keeps the menu from giving the focus back to its button, which would take it from the title
    // field.
    event.preventDefault()
    if (wantsRename.current) onRename()
  }
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <IconButton
          icon={Ellipsis}
          variant="ghost"
          size="xs"
          aria-label="Chat actions"
          className="-mr-1 not-group-focus-within/chat:not-group-hover/chat:not-aria-expanded:sr-only"
        />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" onCloseAutoFocus={afterClosing}>
        {isOnBackend && (
          <DropdownMenuItem onSelect={() => detach(toggleStar(chatId, !isStarred), 'pin a chat')}>
            {isStarred ? <PinOff aria-hidden /> : <Pin aria-hidden />}
            {isStarred ? 'Unpin' : 'Pin'}
          </DropdownMenuItem>
        )}
        <DropdownMenuItem onSelect={() => (wantsRename.current = true)}>
          <Pencil aria-hidden />
          Rename
        </DropdownMenuItem>
        {isOnBackend && (
          <DropdownMenuItem className="text-error focus:text-error [&_svg]:text-error" onSelect={() => void remove()}>
            <Trash2 aria-hidden />
            Delete
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/** Ends with the new title, or with an empty one when the user gives up. */
function TitleField({ title, className, onEnd }: { title: string; className: string; onEnd: (title: string) => void }) {
  // Uncontrolled: the text lives in the input until blur reads it. Enter, Escape and a click
  // elsewhere thus all end through onBlur, and onEnd is called from that one place.
  return (
    <Input
      autoFocus
      data-takes-escape
      aria-label="Chat title"
      defaultValue={title}
      className={cn('shrink-0 px-2', className)}
      onFocus={({ target }) => target.select()}
      onBlur={({ target }) => onEnd(target.value.trim())}
      onKeyDown={(event) => {
        // While an input method is composing, Enter and Escape belong to it and must not end the
        // editing.
        if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return
        // Keeps handlers further up from also acting on the key, such as one that closes a panel
        // on Escape.
        event.stopPropagation()
        // Must come before the blur, which reads the value: emptied, it tells endEditing to keep
        // the old title.
        if (event.key === 'Escape') event.currentTarget.value = ''
        event.currentTarget.blur()
      }}
    />
  )
}
