/** The files that came with a message. */
import { Check, Download, File as FileIcon, FolderPlus, ImageIcon } from 'lucide-react'
import { type ComponentProps, type DragEvent, type MouseEvent, type ReactNode, useState } from 'react'
import { chatFilesApi } from '@/core/endpoints/chat-files'
import { projectsApi } from '@/core/endpoints/projects'
import { messageOf } from '@/core/message-of'
import { saveFile, saveFrom } from '@/core/save-file'
import { outdatePath } from '@/files/file-refresh'
import { useReplaceQuestion } from '@/files/replace-question'
import { FileName } from '@/ui/file-name'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { Tooltip } from '@/ui/tooltip'
import { useConversationPlace } from '../place/conversation-place'
import { refreshProjectFiles } from '../place/selected-project-files'
import { setChatMediaDragData } from './drag-data'
import { getCachedUploadFile, getPreviewedFile, isLocalObjectUrl } from './upload-cache'
import { useOutsidePicture } from './outside-picture'
import { fileNameFromUrl, isImageKey, isImageUrl } from './attachment-names'
import { ImagePreview } from './image-preview'
import { useStoredImage } from './use-stored-image'

/**
 * The props come after the defaults, so a caller can replace them. Full opacity while
 * aria-disabled keeps the spinner and the check mark of saving clear to see.
 */
const AttachmentAction = (props: ComponentProps<typeof IconButton>) => (
  <IconButton tooltipSide="top" className="aria-disabled:opacity-100" {...props} />
)

interface FileCardProps {
  name: string
  icon?: ReactNode
  draggable?: boolean
  onDragStart?: ((event: DragEvent) => void) | undefined
  actions: ReactNode
}

/**
 * What is left in drag is draggable and onDragStart; a card that gets neither cannot be dragged by
 * its frame.
 */
const FileCard = ({ name, icon = <FileIcon />, actions, ...drag }: FileCardProps) => (
  <div
    {...drag}
    className="flex w-fit max-w-80 items-center gap-2 rounded-lg border border-border bg-surface-raised py-1 pr-1 pl-3 text-sm"
  >
    <span className="text-muted-foreground">{icon}</span>
    <FileName name={name} className="font-medium" />
    <span className="flex">{actions}</span>
  </div>
)

const DownloadLink = ({ url }: { url: string }) => (
  <Tooltip label="Download" side="top">
    <a
      href={url}
      download={fileNameFromUrl(url)}
      target="_blank"
      rel="noopener noreferrer"
      aria-label="Download"
      className="inline-flex size-7 items-center justify-center rounded-lg text-muted-foreground hover:bg-hover hover:text-foreground"
    >
      <Download />
    </a>
  </Tooltip>
)

/** A picture of another site tells that site who reads: it waits until the reader asks for it. */
function UrlAttachment({ url, isImage }: { url: string; isImage: boolean }) {
  const { isShown, host, show } = useOutsidePicture(url)
  // Once the picture has failed, the plain card with its download link stays for as long as this
  // attachment is mounted.
  const [hasFailed, setHasFailed] = useState(false)
  const name = fileNameFromUrl(url)
  const download = <DownloadLink url={url} />
  if (isImage && isShown && !hasFailed)
    return <ImagePreview src={url} alt={name} onError={() => setHasFailed(true)} actions={download} />
  // What gets past this line is a picture whose host the reader has not allowed yet. Its card
  // names the host on the button and loads nothing from it.
  if (!isImage || hasFailed) return <FileCard name={name} actions={download} />
  return (
    <FileCard
      name={name}
      icon={<ImageIcon />}
      actions={
        <>
          <AttachmentAction label={`Show from ${host}`} onClick={show}>
            <ImageIcon />
          </AttachmentAction>
          {download}
        </>
      }
    />
  )
}

/**
 * A failure ends in the console and does not reject, so the click handler can drop the promise.
 */
async function downloadStored(key: string, name: string): Promise<void> {
  try {
    saveFile(await chatFilesApi.fetchChatFile(key), name)
  } catch (error) {
    console.warn('An attachment could not be downloaded:', error)
  }
}

/**
 * An error comes only with idle: a failed save goes back there so that it can be tried again, and
 * the next try sets a state without the error, which removes the message.
 */
type Saving = { state: 'idle' | 'saving' | 'saved'; error?: string }

const savingLooks = {
  idle: { label: 'Save to Files', children: <FolderPlus /> },
  saving: { label: 'Saving to Files…', children: <Spinner /> },
  saved: { label: 'Saved to Files', children: <Check className="text-success" /> },
}

const BorderedLine = ({ children }: { children: ReactNode }) => (
  <p className="w-fit rounded-lg border border-border px-3 py-2 text-sm text-muted-foreground">{children}</p>
)

/** What a message brings along, or is about to: it shows as the same one before and after it is stored. */
function FileAttachment({ mediaKey }: { mediaKey: string }) {
  const { projectId } = useConversationPlace()
  const isLocal = isLocalObjectUrl(mediaKey)
  // Only addresses made by createFilePreviewUrls are found here. A blob address says nothing of
  // the file's name, so the name is taken from the file behind it; a storage key gives null and is
  // used itself.
  const previewed = getPreviewedFile(mediaKey)
  const nameOrKey = previewed instanceof File ? previewed.name : mediaKey
  // A local address with no remembered file, such as a data URL, has no name to judge by and is
  // tried as a picture. If it turns out to be none, onError brings back the file card.
  const isImage = isImageKey(nameOrKey) || (isLocal && !previewed)
  const { url, error } = useStoredImage(mediaKey, isImage)
  const [saving, setSaving] = useState<Saving>({ state: 'idle' })
  const [isNoPicture, setIsNoPicture] = useState(false)
  const { mayAdd, dialog } = useReplaceQuestion()
  const name = fileNameFromUrl(nameOrKey)
  // Saving hands the server a storage key, which a local address is not, and it needs a project to
  // save to.
  const canSave = Boolean(projectId) && !isLocal

  const save = async (event: MouseEvent) => {
    event.stopPropagation()
    // aria-disabled alone does not stop clicks in a browser. This check keeps a second click from
    // uploading again while saving or after it.
    if (saving.state !== 'idle' || !projectId) return
    setSaving({ state: 'saving' })
    try {
      // Asked before anything is uploaded. A refusal puts the button back to idle without an
      // error. The question appears in the dialog of the same hook, so that must stay in the
      // output below.
      if (!(await mayAdd(projectId, '', [name]))) {
        setSaving({ state: 'idle' })
        return
      }
      await projectsApi.uploadFromChat(projectId, mediaKey)
      setSaving({ state: 'saved' })
      // It may have taken the place of another one.
      outdatePath(projectId, name)
      refreshProjectFiles()
    } catch (failure) {
      // Also reached when the question itself fails, since mayAdd is awaited inside the same try.
      setSaving({ state: 'idle', error: messageOf(failure, 'Failed to save to Files') })
    }
  }
  const startDrag = ({ dataTransfer }: DragEvent) => {
    const held = getCachedUploadFile(mediaKey)
    const type = held?.type || 'application/octet-stream'
    // The cache may hold a plain Blob, which has no name, so it is wrapped into a File with the
    // name shown and a general type if it has none. A file that is not cached stays null, and the
    // drag then carries only its key and name.
    const file = held && !(held instanceof File) ? new File([held], name, { type }) : held
    setChatMediaDragData(dataTransfer, { s3Key: mediaKey, filename: name }, file)
  }
  const drag = canSave ? { draggable: true, onDragStart: startDrag } : {}
  const actions = (
    <>
      {canSave && (
        <AttachmentAction
          {...savingLooks[saving.state]}
          aria-disabled={saving.state !== 'idle'}
          onClick={(event) => void save(event)}
        />
      )}
      <AttachmentAction
        label="Download"
        onClick={() => (isLocal ? saveFrom(mediaKey, name) : void downloadStored(mediaKey, name))}
      >
        <Download />
      </AttachmentAction>
    </>
  )
  // The card is what remains for files that are no pictures and for pictures that the browser
  // could not show. For the others an error goes before the address, and with neither the picture
  // is still loading.
  let attachment = <FileCard name={name} actions={actions} {...drag} />
  if (isImage && !isNoPicture) {
    if (error) attachment = <BorderedLine>Failed to load image: {error}</BorderedLine>
    else if (url)
      attachment = (
        <ImagePreview src={url} alt={name} onError={() => setIsNoPicture(true)} actions={actions} {...drag} />
      )
    else attachment = <BorderedLine>Loading image…</BorderedLine>
  }
  return (
    <div>
      {attachment}
      {saving.error && <p className="mt-1 text-xs text-danger">{saving.error}</p>}
      {dialog}
    </div>
  )
}

/**
 * Local addresses and storage keys are handled alike; addresses on the web go another way, with
 * neither saving to the project nor a stored copy.
 */
interface MessageAttachmentsProps {
  localMedia: readonly string[]
  fileKeys: readonly string[]
  urlMedia: readonly string[]
}

/**
 * Local media and storage keys form one list keyed by place. When previews at places 0 and 1 give
 * way to storage keys at 0 and 1, both attachments keep their elements and state. This holds only
 * if the files keep their order and move over together; a changed order would hand one file's
 * saving state to another.
 */
export function MessageAttachments({ localMedia, fileKeys, urlMedia }: MessageAttachmentsProps) {
  if (localMedia.length + fileKeys.length + urlMedia.length === 0) return null
  return (
    <div className="flex flex-col gap-2">
      {[...localMedia, ...fileKeys].map((key, place) => (
        // oxlint-disable-next-line react/no-array-index-key -- a file gets another key when it is stored
        <FileAttachment key={place} mediaKey={key} />
      ))}
      {urlMedia.map((url) => (
        <UrlAttachment key={url} url={url} isImage={isImageUrl(url)} />
      ))}
    </div>
  )
}
