/*
 * Provides the operations that change the sync policy, along with whether one is running and
 * whether the last one failed. Each operation pairs a call to the desktop bridge with a test that
 * tells from a policy whether the change is in it, and runMutation passes both on to
 * changeSyncPolicy.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import type { OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'
import { exclusionsInForce, subjectIds, type SubjectType } from '../../texts/policy/exclusions.ts'
import { changeSyncPolicy } from '../../texts/policy/sync-policy-query.ts'

export type PolicyEditor = ReturnType<typeof usePolicyEditor>

type Change = (connectionId: string, revision: number) => Promise<OwnerSyncPolicy>

/**
 * Changes the policy that is on screen, one change at a time; each answers whether it went through. If the policy has changed
 * elsewhere meanwhile, the user gets to see that before trying again.
 */
export function usePolicyEditor(connectionId: string | undefined, policy: OwnerSyncPolicy | undefined) {
  const queryClient = useQueryClient()
  const { imessage } = window.desktopBridge
  // A ref next to the state, because isChanging only updates with the next render: a second click
  // before that would still read false.
  const isRunning = useRef(false)
  const [isChanging, setIsChanging] = useState(false)
  const [hasFailed, setHasFailed] = useState(false)

  // Answers false both when it refuses to start and when the change throws, but only the second
  // sets hasFailed. A refused call leaves an earlier failure showing.
  async function runMutation(change: Change, isApplied: (policy: OwnerSyncPolicy) => boolean): Promise<boolean> {
    if (isRunning.current || !connectionId || !policy) return false
    isRunning.current = true
    setIsChanging(true)
    setHasFailed(false)
    try {
      // The revision comes from the policy of the render in which the operation was called, so the
      // change is tied to what the user was looking at.
      await changeSyncPolicy(queryClient, connectionId, () => change(connectionId, policy.owner_policy.revision), isApplied)
      return true
    } catch {
      setHasFailed(true)
      return false
    } finally {
      isRunning.current = false
      setIsChanging(false)
    }
  }

  return {
    isChanging,
    hasFailed,
    // In these operations `at` stands for the connection id and the revision, which runMutation
    // fills in, so the bridge receives them before the operation's own argument.
    setAutoSync: (isOn: boolean) =>
      runMutation(
        (...at) => imessage.setAutoSync(...at, isOn),
        ({ owner_policy }) => owner_policy.auto_sync_enabled === isOn
      ),
    addExclusion: (type: SubjectType, id: string) =>
      runMutation(
        (...at) => (type === 'contact' ? imessage.addContactExclusion(...at, id) : imessage.addListExclusion(...at, id)),
        (changed) => isExcluded(changed, type, id)
      ),
    removeExclusion: (type: SubjectType, id: string) =>
      runMutation(
        (...at) => (type === 'contact' ? imessage.removeContactExclusion(...at, id) : imessage.removeListExclusion(...at, id)),
        (changed) => !isExcluded(changed, type, id)
      )
  }
}

function isExcluded(policy: OwnerSyncPolicy, type: SubjectType, id: string): boolean {
  return subjectIds(exclusionsInForce(policy), type).includes(id)
}
