/*
 * Shows the files of one skill as a tree beside a text editor, with a bar above to save or cancel.
 * The slug comes from the address; `useSkillEditing` supplies the files with the unsaved changes
 * already in them. Typing, adding and deleting go back to it through `skill.change`, so the page
 * itself holds just the chosen path and which forms are open. `skill.submit` saves the changes
 * together, and conflicts the hook reports are shown one at a time above the editor. When the
 * skill is gone, saving becomes creating a new skill from the same texts.
 */
import { ArrowLeft, Check, FilePlus2, Save } from 'lucide-react'
import { useState } from 'react'
import { Link, Navigate, useNavigate, useParams } from 'react-router'
import { messageOf } from '@/core/message-of'
import { ROUTES } from '@/core/paths'
import { formatSkillName, skillDetailPath, skillSlugFromParams } from '@/core/skill-paths'
import { Button } from '@/ui/button'
import { BothVersions } from '@/ui/editor/both-versions'
import { TextEditor } from '@/ui/editor/text-editor'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { narrowPageContentClass } from '@/ui/page-layout'
import { SettingsCard } from '@/ui/settings-rows'
import { LoadingNote } from '@/ui/states'
import { CreateSkillDialog } from './skill-dialogs'
import { SkillFileTree } from './skill-file-tree'
import {
  buildSkillFileTree,
  ROOT_FILE,
  skillDescriptionFromFrontMatter,
  skillNameFromFrontMatter,
  validateNewSkillFilePath,
} from './skill-files'
import { useSkillEditing } from './use-skill-editing'

/** Changes all files of a skill together. */
export function EditSkillPage() {
  const slug = skillSlugFromParams(useParams())
  // The key mounts a fresh editor for another slug. Without it, the chosen path and an open form
  // would carry over from the skill before.
  return <Editing key={slug} slug={slug} />
}

/** Undefined for plain text. */
const skillEditorMode = (path: string): string | undefined =>
  /\.(md|markdown)$/i.test(path) ? 'markdown' : /\.json$/i.test(path) ? 'json' : undefined

/**
 * Takes the place of `skill.error` in the alert, since the button offered then is the one for a
 * new skill.
 */
const GONE =
  'Somebody has deleted this skill. What you have changed is still here: copy it, or save it as a new skill.'

/**
 * The hooks come before the early returns, as React needs the same hooks in each render. The
 * returns then narrow step by step: still loading, nothing to edit, not editable. Below them
 * `slug` is set, and there is either loaded data or a deleted skill whose files are still held by
 * the hook.
 */
function Editing({ slug }: { slug: string | undefined }) {
  const skill = useSkillEditing(slug)
  const { data, files, hasChanges, isGone } = skill
  const navigate = useNavigate()
  const [chosenPath, setChosenPath] = useState<string>()
  const [isAdding, setIsAdding] = useState(false)
  const [isCopying, setIsCopying] = useState(false)
  // A deleted skill has no detail page to go back to, so the way leads to the list, as it does
  // without a slug.
  const back = slug && !isGone ? skillDetailPath(slug) : ROUTES.SKILLS

  // With data in hand, a later failed reading does not get here or into the next branch, so the
  // editor stays open.
  if (slug && !data && !skill.loadError)
    return <LoadingNote className="h-full justify-center">Loading skill files...</LoadingNote>
  if (!slug || !(data || isGone))
    return (
      <div className={`${narrowPageContentClass} flex flex-col gap-5`}>
        <Button
          variant="ghost"
          icon={<ArrowLeft />}
          className="-ml-2.5 self-start"
          onClick={() => void navigate(back)}
        >
          Back to skill
        </Button>
        <SettingsCard className="p-4">
          <h1 className="font-semibold">Unable to edit skill</h1>
          <p className="mt-1 text-muted-foreground">
            {messageOf(skill.loadError, 'This skill could not be loaded.')}
          </p>
        </SettingsCard>
      </div>
    )
  // An explicit `false` is needed, so a missing value counts as editable. `replace` takes this
  // address out of the history; otherwise going back would land here and be sent away again.
  if (data?.editable === false) return <Navigate replace to={back} />

  // Loaded data goes before the edited files, so the heading does not change while somebody types
  // in the front matter. The edited files serve when no data was loaded.
  const rootText = (data?.files ?? files).find(({ path }) => path === ROOT_FILE)?.content ?? ''
  // Reads the slug from its end: 'custom/a' gives the name 'a' and the category 'custom', and a
  // bare 'a' gets 'custom' by default.
  const [ownName = slug, category = 'custom'] = slug.split('/').toReversed()
  const name = formatSkillName(skillNameFromFrontMatter(rootText) || ownName)
  const selectedPath = chosenPath ?? files[0]?.path
  // Undefined if the list is empty or the chosen path is no longer in it; the editor then gives
  // way to a note.
  const selected = files.find(({ path }) => path === selectedPath)
  // Just the first is shown. Once it is decided and leaves the list, the next takes its place.
  const [conflict] = skill.conflicts

  const write = (path: string, content: string) => skill.change({ [path]: { path, content } })
  // An undefined entry marks the file as deleted. If it was the open one, the choice moves to the
  // root file, as the old path would match nothing.
  const remove = (path: string) => {
    skill.change({ [path]: undefined })
    if (path === selectedPath) setChosenPath(ROOT_FILE)
  }
  return (
    <div className="flex h-full min-h-0 flex-col">
      <header className="flex flex-wrap items-center gap-3 border-b px-4 py-2.5">
        <div className="min-w-48 flex-1">
          <Link to={back} className="text-xs text-muted-foreground hover:text-foreground hover:underline">
            {isGone ? 'Back to skills' : 'Back to skill'}
          </Link>
          <h1 className="flex min-w-0 items-baseline gap-2">
            <span className="truncate text-md font-semibold">Edit {name}</span>
            <span className="truncate font-mono text-xs text-muted-foreground">{slug}</span>
          </h1>
        </div>
        {skill.hasSaved && !hasChanges && (
          <output className="flex items-center gap-1.5 text-sm text-muted-foreground">
            <Check /> Saved
          </output>
        )}
        <Button
          onClick={() => {
            // Unsaved changes outlast the page, so leaving alone would bring them back at the next
            // visit.
            skill.discard()
            void navigate(back)
          }}
        >
          Cancel
        </Button>
        {isGone ? (
          <Button variant="primary" icon={<Save />} onClick={() => setIsCopying(true)}>
            Save as new skill
          </Button>
        ) : (
          <Button
            variant="primary"
            icon={<Save />}
            busy={skill.isBusy}
            disabled={!hasChanges}
            onClick={() => skill.submit()}
          >
            Save changes
          </Button>
        )}
      </header>
      {(isGone || skill.error) && (
        <p role="alert" className="border-b bg-danger/10 px-4 py-2 text-danger">
          {isGone ? GONE : skill.error}
        </p>
      )}
      {isCopying && (
        <CreateSkillDialog
          open
          onOpenChange={setIsCopying}
          existingSkills={[]}
          begunWith={{ name: ownName, category, description: skillDescriptionFromFrontMatter(rootText) }}
          add={skill.addAsNew}
          onAdded={skill.discard}
        />
      )}
      {conflict && (
        <BothVersions
          {...conflict}
          key={conflict.name}
          what={conflict.name}
          path={conflict.name}
          mine={conflict.mine?.content ?? null}
          theirs={conflict.theirs?.content ?? null}
        />
      )}
      <div className="flex min-h-0 flex-1 max-sm:flex-col">
        <section
          aria-label="Files"
          className="flex min-h-0 w-60 shrink-0 flex-col border-r max-sm:max-h-48 max-sm:w-full max-sm:border-r-0 max-sm:border-b"
        >
          <header className="flex items-center justify-between py-1.5 pr-1.5 pl-4">
            <h2 className="text-sm font-semibold">Files</h2>
            <IconButton size="sm" label="Add file" onClick={() => setIsAdding(true)}>
              <FilePlus2 />
            </IconButton>
          </header>
          <div className="min-h-0 flex-1 overflow-y-auto px-1.5 pb-2">
            {isAdding && (
              <AddFileForm
                files={files}
                onClose={() => setIsAdding(false)}
                onAdd={(path) => {
                  // The empty text already makes the new file an unsaved change, so it is in the
                  // tree and can be opened before a word is typed.
                  write(path, '')
                  setChosenPath(path)
                  setIsAdding(false)
                }}
              />
            )}
            <SkillFileTree
              nodes={buildSkillFileTree(files)}
              selectedPath={selectedPath}
              onSelect={setChosenPath}
              dirtyPaths={skill.unsavedNames}
              onDelete={remove}
            />
          </div>
        </section>
        <div className="min-h-0 min-w-0 flex-1">
          {selected ? (
            <TextEditor
              key={selected.path}
              label={selected.path}
              language={skillEditorMode(selected.path)}
              value={selected.content}
              onChange={(content) => write(selected.path, content)}
            />
          ) : (
            <p className="grid h-full place-items-center text-muted-foreground">No files to edit.</p>
          )}
        </div>
      </div>
    </div>
  )
}

interface AddFileFormProps {
  files: readonly { path: string }[]
  /**
   * Gets the path trimmed and already checked against `files`.
   */
  onAdd: (path: string) => void
  onClose: () => void
}

/**
 * Checks the path on submit, not while typing. Escape closes the form, except during the
 * composition of a character, where the key belongs to the input method.
 */
function AddFileForm({ files, onAdd, onClose }: AddFileFormProps) {
  const [text, setText] = useState('')
  const [error, setError] = useState<string>()
  return (
    <form
      className="mb-2 flex flex-col gap-2 p-1.5"
      onSubmit={(event) => {
        // Keeps the browser from sending the form itself and loading the page anew.
        event.preventDefault()
        // The check trims for itself, so the text is trimmed once more for `onAdd`: ' notes.md '
        // is added as 'notes.md'.
        const fault = validateNewSkillFilePath(text, files)
        if (fault) setError(fault)
        else onAdd(text.trim())
      }}
    >
      <Field label="Path of the new file" hideLabel error={error}>
        <Input
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- the user has just asked for the form
          autoFocus
          className="font-mono text-sm"
          placeholder="references/example.md"
          value={text}
          onKeyDown={({ key, nativeEvent }) => key === 'Escape' && !nativeEvent.isComposing && onClose()}
          onChange={({ target }) => {
            setText(target.value)
            // The error was about the text before this keystroke.
            setError(undefined)
          }}
        />
      </Field>
      <div className="flex gap-1.5">
        <Button size="sm" type="submit" variant="primary">
          Add
        </Button>
        <Button size="sm" onClick={onClose}>
          Cancel
        </Button>
      </div>
    </form>
  )
}
