/*
 * Holds what the window's canvas shows and which chat owns it. Opening replaces owner and content
 * in one update, so an earlier canvas is dropped, and closing clears them together. Moving between
 * folders and files goes through one guarded helper that acts only on the file browser.
 */
import { create } from 'zustand'

/** A document that the assistant has written. */
interface InlineCanvas {
  kind: 'inline'
  title: string
  content: string
  contentFormat?: string | null
}

/** The browser of a chat's output files. */
interface ArtifactsCanvas {
  kind: 'artifacts'
  currentPath: string
  selectedFilePath: string | null
}

interface CanvasOwner {
  instanceId: string
  chatId: string
}

/**
 * The two ids and `mode` are set together and become null together.
 */
interface ChatCanvasState {
  openInstanceId: string | null
  openChatId: string | null
  mode: InlineCanvas | ArtifactsCanvas | null
  openInlineCanvas(canvas: CanvasOwner & Omit<InlineCanvas, 'kind'>): void
  openArtifactsCanvas(canvas: CanvasOwner & { initialPath?: string; initialSelectedFilePath?: string | null }): void
  closeCanvas(): void
  setCurrentPath(path: string): void
  setSelectedFilePath(path: string | null): void
}

/** The one canvas of the window, which a chat shows in place of its conversation. */
export const useChatCanvasStore = create<ChatCanvasState>((set, get) => {
  // Does nothing while an inline document is shown or the canvas is closed, so a late call from
  // the file browser cannot alter either.
  const browse = (change: Partial<ArtifactsCanvas>) => {
    const { mode } = get()
    if (mode?.kind === 'artifacts') set({ mode: { ...mode, ...change } })
  }

  return {
    openInstanceId: null,
    openChatId: null,
    mode: null,
    openInlineCanvas: ({ instanceId, chatId, title, content, contentFormat }) =>
      set({ openInstanceId: instanceId, openChatId: chatId, mode: { kind: 'inline', title, content, contentFormat } }),
    // The folder is not derived from the file: with only "/a.txt" given, the browser starts at "/"
    // with that file selected.
    openArtifactsCanvas: ({ instanceId, chatId, initialPath = '/', initialSelectedFilePath = null }) =>
      set({
        openInstanceId: instanceId,
        openChatId: chatId,
        mode: { kind: 'artifacts', currentPath: initialPath, selectedFilePath: initialSelectedFilePath }
      }),
    closeCanvas: () => set({ openInstanceId: null, openChatId: null, mode: null }),
    // With "/a.txt" selected, going to "/b" leaves no file selected; selecting a file keeps the
    // folder.
    setCurrentPath: (currentPath) => browse({ currentPath, selectedFilePath: null }),
    setSelectedFilePath: (selectedFilePath) => browse({ selectedFilePath })
  }
})
