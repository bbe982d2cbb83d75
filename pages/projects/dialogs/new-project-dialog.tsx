import { Folder } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import type { OrgGroup, OrgUser, ProjectMeta } from '@/core/records'
import { AccessField } from '@/ui/access-field'
import { groupAccessOption, userAccessOption } from '@/ui/access-options'
import { MemberAvatar } from '@/ui/avatar'
import { Button } from '@/ui/button'
import { ChosenChip } from '@/ui/chosen-chip'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { Input } from '@/ui/input'
import { FailureNote } from '@/ui/states'
import { PROJECT_COLORS, PROJECT_ICONS } from '@/workspace/project-visual'
import { ProjectColorPicker, projectColorOf, ProjectIconPicker, projectIconOf } from './project-look-pickers'

interface Form {
  name: string
  search: string
  userIds: readonly string[]
  groupIds: readonly string[]
}

interface Directory {
  users: readonly OrgUser[]
  groups: readonly OrgGroup[]
}

interface NewProjectDialogProps {
  form: Form
  onChange: (changes: Partial<Form>) => void
  directory: Directory
  /** The people and groups that fit the search. */
  candidates: Directory
  /** Always a member. */
  currentUserId: string | null
  isCreating: boolean
  error: string | null
  onSubmit: (meta: ProjectMeta) => void
  onClose: () => void
}

const anyKeyOf = (entries: readonly { key: string }[]): string =>
  entries[Math.floor(Math.random() * entries.length)]!.key

const toggled = (ids: readonly string[], id: string): string[] =>
  ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]

/** Begins with another colour and icon each time it is opened. */
export function NewProjectDialog({
  form,
  onChange,
  directory,
  candidates,
  currentUserId,
  isCreating,
  error,
  onSubmit,
  onClose,
}: NewProjectDialogProps) {
  const [color, setColor] = useState<string | undefined>(() => anyKeyOf(PROJECT_COLORS))
  const [icon, setIcon] = useState<string | undefined>(() => anyKeyOf(PROJECT_ICONS))
  const [isListOpen, setIsListOpen] = useState(false)
  const accessId = useId()
  const { name, search, userIds, groupIds } = form
  const canSubmit = name.trim() !== '' && !isCreating
  const submit = () => {
    if (canSubmit) onSubmit({ ...(color && { color }), ...(icon && { icon }) })
  }

  const optionsOf = ({ users, groups }: Directory) => ({
    users: users
      .filter(({ id }) => id !== currentUserId)
      .map((user) =>
        userAccessOption(user, userIds.includes(user.id), () =>
          onChange({ userIds: toggled(userIds, user.id) }),
        ),
      ),
    groups: groups.map((group) =>
      groupAccessOption(group, directory.users, groupIds.includes(group.id), () =>
        onChange({ groupIds: toggled(groupIds, group.id) }),
      ),
    ),
  })
  const everybody = optionsOf(directory)
  const matching = optionsOf(candidates)
  const currentUser = directory.users.find(({ id }) => id === currentUserId)
  const colorEntry = projectColorOf(color)
  const Icon = projectIconOf(icon)?.Icon ?? Folder

  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="New project"
      description={<span className="sr-only">Set up a shared workspace and decide who has access.</span>}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" busy={isCreating} disabled={name.trim() === ''} onClick={submit}>
            {isCreating ? 'Creating...' : 'Create project'}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-5">
        <div className="flex items-center gap-3">
          <span
            aria-hidden
            className={cn(
              'grid size-10 shrink-0 place-items-center rounded-lg [&_.lucide]:size-5',
              colorEntry ? [colorEntry.tile, colorEntry.text] : 'bg-selected text-muted-foreground',
            )}
          >
            <Icon />
          </span>
          <div className="flex-1">
            <Input
              aria-label="Project name"
              placeholder="Project name"
              value={name}
              onChange={({ target }) => onChange({ name: target.value })}
              onKeyDown={({ key, nativeEvent }) => {
                if (key === 'Enter' && !nativeEvent.isComposing) submit()
              }}
            />
          </div>
        </div>
        {error && <FailureNote>{error}</FailureNote>}
        <Row label="Color">
          <ProjectColorPicker value={color} onChange={setColor} disabled={isCreating} />
        </Row>
        <Row label="Icon">
          <ProjectIconPicker value={icon} onChange={setIcon} color={colorEntry} disabled={isCreating} />
        </Row>
        <Row label="Access">
          <AccessField
            inputId={accessId}
            label="Access"
            fixedToken={
              currentUser && (
                <ChosenChip
                  name="You"
                  lead={
                    <MemberAvatar
                      size="2xs"
                      label={currentUser.name || currentUser.email || 'You'}
                      member={currentUser}
                    />
                  }
                />
              )
            }
            tokens={[...everybody.users, ...everybody.groups].filter(({ selected }) => selected)}
            options={[...matching.groups, ...matching.users]}
            search={search}
            onSearchChange={(text) => onChange({ search: text })}
            open={isListOpen}
            onOpenChange={setIsListOpen}
            placeholder="Add people or groups"
            emptyTitle="No people or groups found"
            emptyHint={
              search.trim()
                ? 'Try a different name or email.'
                : 'Add people or create groups from Team members to use them here.'
            }
          />
        </Row>
      </div>
    </Dialog>
  )
}

const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="flex flex-col gap-2">
    <span aria-hidden className="text-sm font-medium">
      {label}
    </span>
    {children}
  </div>
)
