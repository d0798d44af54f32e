/*
 * Downloads the selected image under a name taken from its alt text or title. The action is
 * asynchronous and reports success itself, so neither the hook nor the button passes an onDone.
 */
import { translate } from '#packages/i18n/index.ts'
import { hasAnyExtension } from '../../document/editor-abilities.ts'
import { isImageSelected } from '../../document/read-selection.ts'
import { ArrowDownToLineIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'
import { downloadImage, type DownloadOptions } from './download-image.ts'

interface ImageDownloadOptions extends DownloadOptions {
  onDownloaded?: (nameHint?: string) => void
}

/**
 * onDownloaded is split off, and the rest goes on to downloadImage.
 */
const imageDownloadAction = ({ onDownloaded, ...options }: ImageDownloadOptions): ActionDefinition<Promise<boolean>> => ({
  label: translate('pkg-editor:useImageDownload.label', 'Download image'),
  Icon: ArrowDownToLineIcon,
  shortcutKeys: 'mod+shift+d',
  bindsShortcut: true,
  hidesInInlineCode: true,
  isInstalled: (editor) => hasAnyExtension(editor, ['image', 'imageUpload']),
  canRun: isImageSelected,
  async run(editor) {
    // Read before anything is awaited, while the image is still the selected one.
    const { src, alt, title } = editor.getAttributes('image')
    // An empty alt falls through to the title, and two empty texts give undefined.
    const nameHint = alt || title || undefined
    // Without a source nothing is fetched and the result is false.
    const succeeded = Boolean(src) && (await downloadImage(src, nameHint, options))
    // Reported from here, since the selection may have moved on by now.
    if (succeeded) onDownloaded?.(nameHint)
    return succeeded
  }
})

export function useImageDownload(options: ActionOptions & ImageDownloadOptions = {}) {
  const unit = useActionUnit(imageDownloadAction(options), options)
  return { ...unit, canDownload: unit.isAvailable, handleDownload: unit.handleAction }
}

export function ImageDownloadButton({
  resolveFileUrl,
  onDownloaded,
  ...props
}: ActionButtonProps & Omit<ImageDownloadOptions, 'downloadMethod'>) {
  // The state is fixed to off, since a download has no lasting active state.
  return <ActionButton action={imageDownloadAction({ resolveFileUrl, onDownloaded })} data-active-state="off" {...props} />
}
