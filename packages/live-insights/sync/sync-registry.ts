import type { LiveViewSync } from './live-view-sync.ts'

export const LINGER_MS = 30_000

export interface SyncEntry {
  sync: LiveViewSync
  dispose?: () => void
}

interface Slot {
  entry: SyncEntry
  leases: number
  lingerTimer?: ReturnType<typeof setTimeout>
}

export interface SyncLease {
  sync: LiveViewSync
  release(): void
}

/** One sync for all who want the same key. It outlives its last lease for a while, so that a change of page doesn't open the room anew. */
export function createSyncRegistry({ lingerMs = LINGER_MS } = {}) {
  const slots = new Map<string, Slot>()

  function acquire({ key, create }: { key: string; create: () => SyncEntry }): SyncLease {
    if (slots.get(key)?.entry.sync.isFinished()) stopSlot(key)
    const slot = slots.get(key) ?? startSlot(key, create())
    clearTimeout(slot.lingerTimer)
    slot.leases++
    let isReleased = false
    return {
      sync: slot.entry.sync,
      release() {
        if (isReleased) return
        isReleased = true
        if (--slot.leases === 0 && slots.get(key) === slot) slot.lingerTimer = setTimeout(() => stopSlot(key), lingerMs)
      }
    }
  }

  function startSlot(key: string, entry: SyncEntry): Slot {
    const slot = { entry, leases: 0 }
    slots.set(key, slot)
    entry.sync.start()
    return slot
  }

  function stopSlot(key: string): void {
    const slot = slots.get(key)
    slots.delete(key)
    clearTimeout(slot?.lingerTimer)
    slot?.entry.sync.stop()
    slot?.entry.dispose?.()
  }

  return {
    acquire,
    has: (key: string) => slots.has(key),
    /** For the lingering that begins from now on. */
    setLingerMs: (ms: number) => void (lingerMs = ms),
    /** Stops all, leased or not. */
    clear: () => Array.from(slots.keys()).forEach(stopSlot),
    get size() {
      return slots.size
    }
  }
}
