import { useAsyncValue } from '@/core/use-async-value'
import { useMemo, useState, useSyncExternalStore } from 'react'
import type { FileConflict } from '@/chat/engine/message/chat-message'
import { projectsApi } from '@/core/endpoints/projects'
import { decodeFileText } from '@/core/file-text'
import { KeptEdits } from '@/core/stores/kept-edits'
import { projectFileCacheKey } from '@/files/file-contents'
import { isFileMissing } from '@/files/project-file-access'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { FailureNote } from '@/ui/states'
import { useWork } from '@/ui/use-work'
import { ConflictDiffEditor } from '@/ui/editor/conflict-diff-editor'
import {
  acceptIncomingFile,
  type ConflictSource,
  defaultIncomingRenamePath,
  keepProjectFile,
  renameIncomingCopy,
  writeMergedResult,
} from './resolutions'

type Way = 'keep' | 'replace' | 'write' | 'rename'

interface ConflictTexts {
  projectText: string
  incoming: string
}

/** Results that aren't written yet, each made from the agent's version, by `projectFileCacheKey` of that. */
const begunMerges = new KeptEdits('merge')

type Place = Pick<FileConflict, 'path' | 'conflictPath'>

/** The letters of a text. Of other files each byte is one, so that no change escapes a comparison. */
const lettersOf = async (file: Blob, isBinary: boolean): Promise<string> => {
  const bytes = await file.arrayBuffer()
  return isBinary ? new TextDecoder('latin1').decode(bytes) : decodeFileText(bytes)
}

/** The project may have deleted the file that the agent went on writing. */
async function readProjectFile(projectId: string, path: string, isBinary: boolean): Promise<string> {
  try {
    return await lettersOf(await projectsApi.getFileBlob(projectId, path), isBinary)
  } catch (failure) {
    if (isFileMissing(failure)) return ''
    throw failure
  }
}

async function loadTexts({
  projectId,
  path,
  conflictPath,
  isBinary,
}: Place & { projectId: string; isBinary: boolean }): Promise<ConflictTexts> {
  const [projectText, incoming] = await Promise.all([
    readProjectFile(projectId, path, isBinary),
    isBinary ? '' : projectsApi.getFileContent(projectId, conflictPath),
  ])
  const key = projectFileCacheKey(projectId, conflictPath)
  // Of an earlier conflict that somebody has settled elsewhere.
  if (begunMerges.isChangedElsewhere(key, incoming)) begunMerges.delete(key)
  return { projectText, incoming }
}

const startWithName = (field: HTMLInputElement | null) => {
  field?.focus()
  field?.select()
}

interface ConflictResolverProps extends ConflictSource {
  /** Another one needs a resolver of its own. */
  conflict: FileConflict
  onResolved: (conflict: FileConflict) => void
  /** Begins with the row for another name. */
  preferRename?: boolean
  editorHeight?: number | undefined
  hidePathLabels?: boolean
}

/** One file that an agent and somebody else have both changed, and the ways to settle it. */
export function ConflictResolver({
  conflict,
  onResolved,
  preferRename = false,
  editorHeight,
  hidePathLabels = false,
  ...source
}: ConflictResolverProps) {
  const { projectId } = source
  const { path, conflictPath, reason } = conflict
  const isBinary = reason === 'binary'
  /** Rises when the project's file has changed since it was shown. */
  const [look, setLook] = useState(0)
  const request = useMemo(
    () => ({ projectId, path, conflictPath, isBinary, look }),
    [projectId, path, conflictPath, isBinary, look],
  )
  const { value: texts, error: loadError } = useAsyncValue(request, loadTexts, 'Failed to load file contents')
  const mergeKey = projectFileCacheKey(projectId, conflictPath)
  const merged = useSyncExternalStore(begunMerges.subscribe, () => begunMerges.get(mergeKey))
  const [newName, setNewName] = useState(() => defaultIncomingRenamePath(conflict))
  const [isRenaming, setIsRenaming] = useState(preferRename)
  const { running, failure, run: begin } = useWork<Way>()
  const run = (way: Way, resolve: () => Promise<void>) => {
    const settle = async () => {
      await resolve()
      begunMerges.delete(mergeKey)
      onResolved(conflict)
    }
    if (!running) void begin(way, settle, 'Failed to resolve conflict')
  }
  /** What others have saved since it was shown here is shown before anything replaces it. */
  const checkProjectFile = async (next: string) => {
    const found = await readProjectFile(projectId, path, isBinary)
    // An earlier try may have written it, and failed behind that.
    if (found === texts?.projectText || found === next) return
    setLook(look + 1)
    throw new Error(
      texts
        ? 'Somebody else has changed the project file since. Look at it again before you save.'
        : "The project file hasn't been read yet. Look at it before you replace it.",
    )
  }
  const accept = () =>
    acceptIncomingFile(source, conflict, async (incoming) =>
      checkProjectFile(await lettersOf(incoming, isBinary)),
    )
  const write = async (shown: ConflictTexts) => {
    // Read anew, before it has been drawn: the copy goes when it is written, and every letter with it.
    const merged = begunMerges.get(mergeKey) ?? shown.incoming
    await checkProjectFile(merged)
    await writeMergedResult(source, conflict, merged)
  }
  const rename = () => run('rename', () => renameIncomingCopy(source, conflict, newName))
  /** One at a time, and the button of that one keeps the focus. */
  const stateOf = (way?: Way) => ({
    busy: running !== undefined && running === way,
    disabled: running !== undefined && running !== way,
  })
  // Bytes that are no text would be lost with the text that stands for them.
  const isWritable = !isBinary && texts !== undefined && !texts.incoming.includes('\uFFFD')

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      {!isBinary && (
        <p className="grid grid-cols-2 gap-2 px-3 py-1.5 text-sm text-muted-foreground">
          <Side name="Original" what="project file" path={hidePathLabels ? undefined : path} />
          <Side name="Incoming" what="agent version" path={hidePathLabels ? undefined : conflictPath} />
        </p>
      )}
      {isBinary ? (
        <p className="p-4 text-muted-foreground">
          Binary file — text diff unavailable. Keep the project file, accept the agent version, or rename the
          incoming copy.
        </p>
      ) : loadError ? (
        <FailureNote className="m-3">{loadError}</FailureNote>
      ) : texts ? (
        <ConflictDiffEditor
          path={path}
          labels={{ original: `Original: ${path}`, modified: `Incoming: ${conflictPath}` }}
          projectText={texts.projectText}
          merged={merged ?? texts.incoming}
          readOnly={!isWritable || running !== undefined}
          onChange={(text) => begunMerges.edit(mergeKey, text, texts.incoming)}
          height={editorHeight}
        />
      ) : (
        <div style={{ height: editorHeight }} className="flex flex-1 text-muted-foreground">
          <Spinner label="Loading both versions" className="m-auto" />
        </div>
      )}
      {isRenaming && (
        <div className="flex items-end gap-2 border-t px-3 py-2">
          <Field
            id={`conflict-rename-${path.replaceAll(/[^\w.-]+/g, '_')}`}
            label="Rename incoming copy"
            className="min-w-0 flex-1"
          >
            <Input
              ref={startWithName}
              value={newName}
              placeholder="path/to/file.ext"
              readOnly={running !== undefined}
              onChange={({ target }) => setNewName(target.value)}
              onKeyDown={({ key, nativeEvent }) => {
                if (key === 'Enter' && !nativeEvent.isComposing) rename()
              }}
            />
          </Field>
          <Button {...stateOf('rename')} onClick={rename} className="h-8">
            Rename
          </Button>
          <Button variant="ghost" {...stateOf()} onClick={() => setIsRenaming(false)} className="h-8">
            Cancel
          </Button>
        </div>
      )}
      {failure && <FailureNote className="mx-3 my-2">{failure}</FailureNote>}
      <footer className="flex flex-wrap items-center gap-2 border-t px-3 py-2">
        {/* oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a fieldset can't be laid out in a row */}
        <div role="group" aria-label="Accept a side" className="flex gap-2">
          <Button
            title="Keep the project file; discard the agent copy"
            {...stateOf('keep')}
            onClick={() => run('keep', () => keepProjectFile(source, conflict))}
          >
            Accept original
          </Button>
          <Button
            title="Overwrite the project file with the agent version"
            {...stateOf('replace')}
            {...(!texts && !loadError && { disabled: true })}
            onClick={() => run('replace', accept)}
          >
            Accept incoming
          </Button>
        </div>
        <Button
          variant="ghost"
          title="Keep both files by renaming the agent copy"
          aria-expanded={isRenaming}
          {...stateOf()}
          onClick={() => setIsRenaming(!isRenaming)}
          className="px-2"
        >
          Rename
        </Button>
        {isWritable && (
          <Button
            variant="primary"
            title="Write the right-hand pane to the project file and remove the conflict copy"
            {...stateOf('write')}
            onClick={() => run('write', () => write(texts))}
            className="ml-auto"
          >
            {merged === undefined ? 'Save result' : 'Complete merge'}
          </Button>
        )}
      </footer>
    </div>
  )
}

const Side = ({ name, what, path }: { name: string; what: string; path: string | undefined }) => (
  <span title={path} className="truncate">
    <b className="font-medium text-foreground">{name}</b>
    {path ? <span className="block truncate">{path}</span> : ` · ${what}`}
  </span>
)
