/*
 * Adds, copies and removes skills of the active workspace through three dialogs. Creating and
 * forking take the same path: the form's values go to a common mutation, which trims and checks
 * them, sends them with the `add` it was given, and then hands the new skill back so that the
 * dialog can track it and close. Both also share the inputs for name and category. Deleting asks
 * for confirmation and sends its own request. Each change outdates the workspace's skill list, and
 * a last step, such as opening the new skill, is taken only if the user is still there when the
 * request is done.
 */
import { GitFork, Plus } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { trackEvent } from '@/core/analytics'
import { type NewSkill, workspaceSkillsApi } from '@/core/endpoints/skills'
import { outdate, outdateAfter } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import type { WorkspaceSkill } from '@/core/records'
import { skillDetailPath } from '@/core/skill-paths'
import { useStillHere } from '@/core/use-still-here'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { Field } from '@/ui/field'
import { FormDialog } from '@/ui/form-dialog'
import { Input, TextArea } from '@/ui/input'
import { skillCategorySuggestions } from './skill-library'

interface NewSkillOptions {
  /**
   * The one request in which creating and forking differ. It has to resolve with the stored skill,
   * because the slug in the answer leads to the new page.
   */
  add: (skill: NewSkill) => Promise<WorkspaceSkill>
  unexplained: string
  /**
   * Called after the request has succeeded and before the new skill is opened, also when the user
   * has gone elsewhere.
   */
  onAdded: (skill: WorkspaceSkill) => void
}

/** Adds a skill, and opens it once the list has it. */
function useNewSkill({ add, unexplained, onAdded }: NewSkillOptions) {
  const { activeWorkspaceId } = useAuth()
  const navigate = useNavigate()
  const stillHere = useStillHere()
  const { isPending, failure, mutate } = useCachedMutation({
    async mutationFn({ name, category, ...others }: NewSkill & { category: string }) {
      // A blank category is left out, not sent as an empty text: spreading '' adds no key. So the
      // name ' ads ' with the category '  ' becomes just { name: 'ads' } and whatever else was
      // given.
      const skill = { ...others, name: name.trim(), ...(category.trim() && { category: category.trim() }) }
      // Both checks throw before anything is sent, so a missing text shows up as `failure` just as
      // a refused request does.
      if (!skill.name) throw new Error('Name is required')
      // Only an empty text is refused. A fork has no description at all, and undefined must pass
      // here; the create dialog trims its text first, so that blanks arrive as ''.
      if (skill.description === '') throw new Error('Description is required')
      // Taken before the request and asked after it, since only the time between the two can tell
      // whether the user has left.
      const isStillHere = stillHere()
      // When this rejects, nothing below runs: the dialog stays open and keeps what was typed.
      const added = await outdateAfter(add(skill), queryKeys.skills.list(activeWorkspaceId))
      // The page may go with what has become a skill.
      const isAwaited = isStillHere()
      onAdded(added)
      // The slug comes from the answer and not from the typed name, which may differ from it.
      if (isAwaited) void navigate(skillDetailPath(added.slug))
    },
    unexplained,
  })
  return { isBusy: isPending, error: failure, submit: mutate }
}

interface NameFieldsProps {
  /**
   * Without the description, so that the form of a fork, which has none, fits as well.
   */
  value: Pick<typeof EMPTY, 'name' | 'category'>
  /**
   * Gets just the field that changed. The dialog has to merge it into its form, or the other
   * fields would be lost.
   */
  onChange: (changes: Partial<typeof EMPTY>) => void
  placeholder: string
  existingSkills: readonly WorkspaceSkill[]
}

function NameFields({ value, onChange, placeholder, existingSkills }: NameFieldsProps) {
  // Links the category input to its list of suggestions. The id must be unique in the page, as two
  // dialogs may be mounted at once.
  const listId = useId()
  return (
    <>
      <Field label="Name" hint="Used as the skill identifier (letters, numbers, and hyphens).">
        <Input
          value={value.name}
          placeholder={placeholder}
          onChange={({ target }) => onChange({ name: target.value })}
        />
      </Field>
      <Field label="Category">
        <Input
          list={listId}
          value={value.category}
          placeholder="custom"
          onChange={({ target }) => onChange({ category: target.value })}
        />
      </Field>
      <datalist id={listId}>
        {skillCategorySuggestions(existingSkills).map((suggestion) => (
          <option key={suggestion}>{suggestion}</option>
        ))}
      </datalist>
    </>
  )
}

interface CreateSkillDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  existingSkills: readonly WorkspaceSkill[]
  /**
   * Read at the first render only; another value later changes nothing. After a skill was added
   * the form goes back to EMPTY, not to this.
   */
  begunWith?: typeof EMPTY
  add?: NewSkillOptions['add']
  /**
   * Runs last, when the dialog has been told to close and the form is empty again.
   */
  onAdded?: () => void
}

/**
 * Also gives the form its type, so a field added here becomes part of the props above.
 */
const EMPTY = { name: '', category: 'custom', description: '' }

/** What was typed stays until it has become a skill, also while the dialog is closed. */
export function CreateSkillDialog({
  open,
  onOpenChange,
  existingSkills,
  begunWith = EMPTY,
  add = workspaceSkillsApi.create,
  onAdded,
}: CreateSkillDialogProps) {
  // Lives as long as the parent renders this component, whether `open` is true or not.
  const [form, setForm] = useState(begunWith)
  const { isBusy, error, submit } = useNewSkill({
    add,
    unexplained: 'Failed to create skill',
    onAdded: () => {
      trackEvent('skill_created')
      onOpenChange(false)
      // Closing only hides the form, so it has to be emptied here, or the next opening would offer
      // the skill that was just created.
      setForm(EMPTY)
      onAdded?.()
    },
  })
  // Stands below the hooks on purpose: they have to run in each render, and they keep the typed
  // text and a running request while nothing is shown.
  if (!open) return null
  return (
    <FormDialog
      title="Create skill"
      description="Add a new agent skill to this workspace. A SKILL.md file will be created under the workspace skills directory."
      submitLabel="Create skill"
      submitIcon={<Plus />}
      isBusy={isBusy}
      error={error}
      onSubmit={() => submit({ ...form, description: form.description.trim() })}
      onClose={() => onOpenChange(false)}
    >
      <NameFields
        value={form}
        onChange={(changes) => setForm({ ...form, ...changes })}
        placeholder="e.g. competitor-analysis"
        existingSkills={existingSkills}
      />
      <Field
        label="Description"
        hint="Describes when agents should use this skill (shown in the skills table)."
      >
        <TextArea
          rows={4}
          className="min-h-24"
          value={form.description}
          placeholder="When the user wants help with… Also use when the user mentions…"
          onChange={({ target }) => setForm({ ...form, description: target.value })}
        />
      </Field>
    </FormDialog>
  )
}

const Slug = ({ children }: { children: ReactNode }) => <code className="font-mono text-sm">{children}</code>

interface SkillDialogProps {
  skill: WorkspaceSkill | null
  onClose: () => void
}

type ForkSkillDialogProps = SkillDialogProps & Pick<CreateSkillDialogProps, 'existingSkills'>

/**
 * The key gives each skill a form of its own. Without it, a switch from one skill to another would
 * keep the first one's name and category, as initial state is read only once. With null the form
 * is unmounted, so unlike in the create dialog, typed text is gone after closing.
 */
export const ForkSkillDialog = ({ skill, ...others }: ForkSkillDialogProps) =>
  skill && <ForkForm key={skill.slug} skill={skill} {...others} />

function ForkForm({ skill, onClose, existingSkills }: ForkSkillDialogProps & { skill: WorkspaceSkill }) {
  // A skill named 'ads' without a category starts as 'ads-copy' in 'custom'. `||` also replaces an
  // empty category, which `??` would keep.
  const [form, setForm] = useState({ name: `${skill.name}-copy`, category: skill.category || 'custom' })
  const { isBusy, error, submit } = useNewSkill({
    // The slug names the skill to copy from, while `copy` holds the checked name and category of
    // the new one.
    add: (copy) => workspaceSkillsApi.fork(skill.slug, copy),
    unexplained: 'Failed to fork skill',
    // This slug is that of the new copy, not of the skill it was made from.
    onAdded: ({ slug }) => {
      trackEvent('skill_forked', { slug })
      onClose()
    },
  })
  return (
    <FormDialog
      title="Fork skill"
      description={
        <>
          Create an editable workspace copy of <Slug>{skill.slug}</Slug>. The forked skill can be customized
          without affecting the built-in.
        </>
      }
      submitLabel="Fork skill"
      submitIcon={<GitFork />}
      isBusy={isBusy}
      error={error}
      onSubmit={() => submit(form)}
      onClose={onClose}
    >
      <NameFields
        value={form}
        onChange={(changes) => setForm({ ...form, ...changes })}
        placeholder="e.g. cro-copy"
        existingSkills={existingSkills}
      />
    </FormDialog>
  )
}

export function DeleteSkillDialog({
  skill,
  onClose,
  onDeleted,
}: SkillDialogProps & { onDeleted?: () => void }) {
  const { activeWorkspaceId } = useAuth()
  const stillHere = useStillHere()
  // Has to follow the hooks, because the same mounted dialog goes from null to a skill and back.
  if (!skill) return null
  return (
    <ConfirmDialog
      open
      onOpenChange={onClose}
      title="Delete skill"
      description={
        <>
          Are you sure you want to delete <Slug>{skill.slug}</Slug>? This removes its SKILL.md from the
          workspace and cannot be undone.
        </>
      }
      confirmLabel="Delete skill"
      danger
      unexplained="Failed to delete skill"
      onConfirm={async () => {
        const isStillHere = stillHere()
        // If the removal fails, the list isn't outdated and `onDeleted` isn't called.
        await workspaceSkillsApi.remove(skill.slug)
        // The page of a skill goes with it, once the list is read again.
        const isAwaited = isStillHere()
        await outdate(queryKeys.skills.list(activeWorkspaceId))
        // Left out when the user had already gone elsewhere by the time the skill was removed.
        if (isAwaited) onDeleted?.()
      }}
    />
  )
}
