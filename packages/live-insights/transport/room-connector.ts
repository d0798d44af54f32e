export const ROOM_CLOSE_CODES = { sessionExpired: 4401, forbidden: 4403, noAccess: 4404 } as const
const CLOSE_CODE_NORMAL = 1000
const CLOSE_CODE_ABNORMAL = 1006

export interface RoomHandlers {
  onFrame(message: unknown): void
  /** At most once, and never for a close that the page asked for. */
  onClose(event: { code: number }): void
}

export interface RoomConnection {
  close(): void
}

/** Opens a meeting's insights room in the background. The page sends nothing there. */
export type RoomConnector = (room: { meetingId: string; refreshSession: boolean; handlers: RoomHandlers }) => RoomConnection

interface RoomSocket {
  close(code: number): void
}

interface RoomDependencies {
  baseUrl: string
  getSession(options: { fresh: boolean }): Promise<string>
  openSocket(url: string, listeners: { message: (data: unknown) => void; close: (code: number) => void }): RoomSocket
}

export function createRoomConnector({ baseUrl, getSession, openSocket }: RoomDependencies): RoomConnector {
  return ({ meetingId, refreshSession, handlers }) => {
    let isClosed = false
    let socket: RoomSocket | undefined

    function reportClose(code: number): void {
      if (isClosed) return
      isClosed = true
      handlers.onClose({ code })
    }

    function open(cookie: string): void {
      if (isClosed) return
      try {
        socket = openSocket(`${baseUrl}/parties/meeting_insights/${encodeURIComponent(meetingId)}?session=${encodeURIComponent(cookie)}`, {
          message: (data) => isClosed || handlers.onFrame(data),
          close: reportClose
        })
      } catch {
        // Its message would name the address, and the cookie with it.
        reportClose(CLOSE_CODE_ABNORMAL)
      }
    }

    getSession({ fresh: refreshSession }).then(open, () => reportClose(ROOM_CLOSE_CODES.sessionExpired))
    return {
      close() {
        if (isClosed) return
        isClosed = true
        socket?.close(CLOSE_CODE_NORMAL)
      }
    }
  }
}
