/*
 * Shows the form for a new project: its name, a search for people and groups, and the choice of
 * who gets access. It holds no state, so each edit goes up through onChange as a partial form and
 * comes back down as props. Creating, searching and closing are left to the parent, which also
 * supplies the candidates and the error.
 */
import type { OrgGroup, OrgUser, ProjectMeta } from '@/core/records'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { AccessChoice } from './access-choice'

interface Form {
  name: string
  search: string
  userIds: readonly string[]
  groupIds: readonly string[]
}

interface NewProjectDialogProps {
  form: Form
  /**
   * Gets only the fields that changed, so the parent must merge them into the form it holds.
   */
  onChange: (changes: Partial<Form>) => void
  /** The people and groups that fit the search. */
  candidates: { users: readonly OrgUser[]; groups: readonly OrgGroup[] }
  /** Always a member. */
  currentUserId: string | null
  isCreating: boolean
  error: string | null
  /**
   * Both ways of submitting pass an empty object; the name and the members have to be read from
   * the form.
   */
  onSubmit: (meta: ProjectMeta) => void
  /**
   * The dialog is open for as long as it is rendered, so the parent closes it by no longer
   * rendering it.
   */
  onClose: () => void
}

export function NewProjectDialog({
  form,
  onChange,
  candidates,
  currentUserId,
  isCreating,
  error,
  onSubmit,
  onClose,
}: NewProjectDialogProps) {
  // A name of blanks alone doesn't count, and a creation under way blocks a second one.
  const canSubmit = form.name.trim() !== '' && !isCreating
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="New project"
      description="Set up a shared workspace and decide who has access."
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" disabled={!canSubmit} onClick={() => onSubmit({})}>
            {isCreating ? 'Creating...' : 'Create project'}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <Field label="Project name" error={error}>
          <Input
            placeholder="Project name"
            value={form.name}
            onChange={(event) => onChange({ name: event.target.value })}
            onKeyDown={(event) => {
              // Enter doesn't go through the button, so its disabled state wouldn't hold this
              // back.
              if (event.key === 'Enter' && canSubmit) onSubmit({})
            }}
          />
        </Field>
        <Field label="Access">
          <Input
            placeholder="Add people or groups"
            value={form.search}
            onChange={(event) => onChange({ search: event.target.value })}
          />
        </Field>
        <AccessChoice
          users={candidates.users.filter(({ id }) => id !== currentUserId)}
          groups={candidates.groups}
          userIds={form.userIds}
          groupIds={form.groupIds}
          onChange={(userIds, groupIds) => onChange({ userIds, groupIds })}
        />
      </div>
    </Dialog>
  )
}
