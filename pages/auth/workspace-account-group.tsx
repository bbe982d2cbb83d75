/*
 * Draws the section of one account: a header line when several accounts are shown, then a row for
 * each workspace. Whether the account needs a new sign-in decides what a press does: the row then
 * leads to the sign-in page with that workspace in the query, otherwise it hands the id to
 * `onPress`. The parent settles whether that press ticks or opens, and it owns the selection;
 * nothing is remembered here.
 */
import { Building2, Check, ChevronRight, LogIn } from 'lucide-react'
import { useNavigate } from 'react-router'
import { roleLabel } from '@/core/roles'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { ChoiceRow } from './choice-row'
import { reauthLoginUrl } from './sign-in-links'
import type { AccountGroup } from './workspace-choice'

interface WorkspaceAccountGroupProps {
  group: AccountGroup
  /** Whether other accounts stand beside it. */
  hasHeader: boolean
  activeWorkspaceId: string | null
  /** The ticked workspaces; none when a press opens a workspace at once. */
  selection: readonly string[] | undefined
  onPress: (companyId: string) => void
}

/** One account's workspaces. Those of a signed-out account lead to its sign-in. */
export function WorkspaceAccountGroup({
  group,
  hasHeader,
  activeWorkspaceId,
  selection,
  onPress,
}: WorkspaceAccountGroupProps) {
  const { email, isActive, needsReauth, workspaces } = group
  const navigate = useNavigate()
  // Without an id, as from the header button, the link carries no `company`, and the sign-in then
  // ends without refreshing a particular workspace.
  const signIn = (companyId?: string) => void navigate(reauthLoginUrl(email, companyId))

  return (
    <section className="flex flex-col gap-2" aria-label={email || 'This account'}>
      {hasHeader && (
        <div className="flex min-h-6 items-center justify-between gap-2 text-sm text-muted-foreground">
          <span className="truncate">
            {email || 'This account'}
            {needsReauth && ' · signed out'}
          </span>
          {needsReauth && (
            <Button size="sm" onClick={() => signIn()}>
              Sign in
            </Button>
          )}
        </div>
      )}
      {workspaces.map(({ id, name, role }) => {
        // Two accounts can belong to the same workspace, so the id alone would mark it as current
        // under both.
        const isCurrent = isActive && id === activeWorkspaceId
        // Three values matter here: `undefined` without a selection, else true or false. Only
        // `undefined` lets `highlighted` below fall back to the current workspace, so an unticked
        // current workspace is not highlighted.
        const isSelected = selection?.includes(id)
        const way = needsReauth
          ? {
              hint: 'Signed out — sign in to reopen',
              mark: <LogIn />,
              faded: true,
              onClick: () => signIn(id),
            }
          : {
              hint: roleLabel(role) + (selection && isCurrent ? ' · Current' : ''),
              mark: selection ? <Tick checked={isSelected === true} /> : <ChevronRight />,
              highlighted: isSelected ?? isCurrent,
              pressed: isSelected,
              onClick: () => onPress(id),
            }
        return (
          <ChoiceRow key={id} icon={<Building2 />} {...way}>
            {name}
          </ChoiceRow>
        )
      })}
    </section>
  )
}

/** Looks like the kit's check box; the row around it is what can be pressed. */
const Tick = ({ checked }: { checked: boolean }) => (
  <span
    className={cn(
      'grid size-4 place-items-center rounded-sm border border-border-control bg-surface-main',
      checked && 'border-primary bg-primary text-primary-foreground',
    )}
  >
    {checked && <Check className="size-3 stroke-3" />}
  </span>
)
