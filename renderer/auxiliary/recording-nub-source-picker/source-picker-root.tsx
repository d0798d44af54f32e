/*
 * Shows the picker's window: a header with refresh and close above a body that follows one state.
 * `usePushedState` supplies that state, and `Body` turns it into a spinner, a message with a way
 * to retry, or the groups of sources. The buttons call the bridge and set nothing here, so the
 * view changes when another state is pushed.
 */
import { LoaderCircle, RefreshCw, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button } from '#packages/ui/index.ts'
import type { SourcePickerState } from '#shared/windows/source-picker.ts'
import { usePushedState } from '../page/use-pushed-state.ts'
import { SourceGroup } from './source-group.tsx'

export function SourcePickerRoot() {
  // `getState` and `onState` are effect dependencies in `usePushedState`. They are passed on as
  // they are, because wrapping them in new functions here would subscribe and ask again after each
  // render.
  const { getState, onState, refresh, close } = window.recordingNubSourcePickerAPI
  // The state is null until an answer or a push arrives. Treating that as loading shows the
  // spinner and keeps Refresh disabled.
  const state = usePushedState(getState, onState) ?? { status: 'loading' }
  const title = translate('desktop:windowCapture.pickerTitleV2', 'Choose what to record')

  return (
    <section data-solid aria-label={title} className="flex h-screen flex-col overflow-hidden rounded-2xl border bg-primary">
      <header className="flex shrink-0 items-center gap-1 border-b py-2 pr-2 pl-4">
        <h1 className="flex-1 truncate font-medium">{title}</h1>
        <Button
          variant="ghost"
          size="icon"
          aria-label={translate('desktop:recordingNub.refreshSources', 'Refresh')}
          disabled={state.status === 'loading'}
          onClick={refresh}
        >
          <RefreshCw aria-hidden />
        </Button>
        <Button variant="ghost" size="icon" aria-label={translate('desktop:recordingNub.closePicker', 'Close')} onClick={close}>
          <X aria-hidden />
        </Button>
      </header>
      <Body state={state} />
    </section>
  )
}

/**
 * The statuses without a list return first, so `sources` is read only after loading, missing
 * permission and error have been ruled out.
 */
function Body({ state }: { state: SourcePickerState }) {
  if (state.status === 'loading') {
    return (
      <p role="status" className="m-auto flex items-center gap-2 text-secondary">
        <LoaderCircle aria-hidden className="size-4 animate-spin" />
        {translate('desktop:recordingNub.findingSources', 'Finding windows and screens…')}
      </p>
    )
  }
  // The one case with a second button: settings open from here, and "Try again" beside it asks for
  // the list anew once permission is given.
  if (state.status === 'permission-required') {
    const text = translate(
      'desktop:recordingNub.screenPermissionNeeded',
      'Kiroa needs screen recording permission to record video. Allow it in System Settings, then try again.'
    )
    return (
      <Message text={text}>
        <Button size="sm" onClick={window.recordingNubSourcePickerAPI.openSettings}>
          {translate('desktop:recordingNub.openSettings', 'Open settings')}
        </Button>
      </Message>
    )
  }
  if (state.status === 'error')
    return <Message text={translate('desktop:recordingNub.sourcesFailed', 'Could not list windows and screens.')} />
  // An empty list is a result and not a failure, so it has its own words. Without this check both
  // groups would draw nothing and the body would be blank.
  if (state.sources.length === 0) return <Message text={translate('desktop:recordingNub.noSources', 'No windows or screens to record.')} />
  // Filtering keeps the order in which the sources came. Given a window, a screen and another
  // window, the screen stands first under its heading and the two windows follow in their order.
  return (
    <div className="space-y-2 overflow-y-auto p-2">
      <SourceGroup
        title={translate('desktop:recordingNub.screens', 'Screens')}
        sources={state.sources.filter(({ kind }) => kind === 'screen')}
      />
      <SourceGroup
        title={translate('desktop:recordingNub.windows', 'Windows')}
        sources={state.sources.filter(({ kind }) => kind === 'window')}
      />
    </div>
  )
}

/** Why there is no list, with a way to try again. */
function Message({ text, children }: { text: string; children?: ReactNode }) {
  return (
    <div className="m-auto space-y-3 px-6 text-center">
      <p role="status" className="text-secondary">
        {text}
      </p>
      <div className="flex justify-center gap-2">
        {children}
        <Button variant="outline" size="sm" onClick={window.recordingNubSourcePickerAPI.refresh}>
          {translate('desktop:recordingNub.tryAgain', 'Try again')}
        </Button>
      </div>
    </div>
  )
}
