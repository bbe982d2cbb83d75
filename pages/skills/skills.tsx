/*
 * Shows the workspace's skills on a page with a search and two tables, one for its own skills and
 * one for the built-in ones. A single list query feeds the tables, the notice about leftover
 * drafts and the category suggestions in the dialogs. The page's state holds the skill to be
 * forked or deleted: a row's menu sets it, which opens the dialog, and closing the dialog sets it
 * back to null. Without the permission to manage skills, the rows still lead to their pages, but
 * the button for a new skill and the column of actions are left out.
 */
import { GitFork, Pencil, Plus, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Link, useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { countText } from '@/core/count-text'
import { usePermissions } from '@/core/permissions'
import type { WorkspaceSkill } from '@/core/records'
import { formatSkillCategory, formatSkillName, skillDetailPath, skillEditPath } from '@/core/skill-paths'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { LoadedList } from '@/ui/loaded-list'
import { ActionsMenu, MenuItem } from '@/ui/menu'
import { PageHeader } from '@/ui/page-header'
import { pageContentClass, pagePaddingClass } from '@/ui/page-layout'
import { SearchInput } from '@/ui/search-input'
import { SettingsCard, settingsLinkRowClass, SettingsTable } from '@/ui/settings-rows'
import { TableSkeleton } from '@/ui/skeleton'
import { useDraftedSkills } from './skill-drafts'
import { CreateSkillDialog, DeleteSkillDialog, ForkSkillDialog } from './skill-dialogs'
import { findSkills, isBuiltInSkill } from './skill-library'
import { useWorkspaceSkillList } from './skills-list'

/** What the workspace's agents know how to do. */
export function Skills() {
  const { canAny } = usePermissions()
  const canManage = canAny('isOrgMember', 'isSuperAdmin')
  const navigate = useNavigate()
  // Until the first answer `skills` holds the built-in ones, so the list alone can't tell whether
  // the workspace has none of its own; only `query.status` can.
  const { skills, query } = useWorkspaceSkillList()
  const [search, setSearch] = useState('')
  const [isCreating, setIsCreating] = useState(false)
  // The skill and the open state are one value here: null means that the dialog is closed.
  const [forked, setForked] = useState<WorkspaceSkill | null>(null)
  const [deleted, setDeleted] = useState<WorkspaceSkill | null>(null)
  // Filters afresh in each render. The dialogs get the unfiltered `skills`, so a search doesn't
  // narrow the categories they suggest.
  const { custom, builtIn } = findSkills(skills, search)
  // Trimmed as in `findSkills`: blanks alone find everything, so they must not bring up the texts
  // about a search without matches.
  const isSearching = search.trim() !== ''
  // Shared by both sections, so that their rows behave alike; which actions a row offers is
  // decided for each skill in the table.
  const table = (rows: readonly WorkspaceSkill[]) => (
    <SkillsTable
      skills={rows}
      canManage={canManage}
      onFork={setForked}
      onEdit={({ slug }) => void navigate(skillEditPath(slug))}
      onDelete={setDeleted}
    />
  )
  // The notice about drafts waits for success. Before that `skills` holds only the built-in ones,
  // and a draft of any other skill would be reported as not listed. The count of the user's own
  // skills is held back for the same reason, as it would be 0.
  return (
    <div className={cn('min-h-full bg-surface-main', pagePaddingClass)}>
      <div className={pageContentClass}>
        <PageHeader
          title="Skills"
          description="Agent skills available in this workspace. Click a row to open the skill."
          actions={
            <>
              <SearchInput
                className="w-full sm:w-64"
                label="Search skills"
                value={search}
                onValueChange={setSearch}
              />
              {canManage && (
                <Button variant="primary" icon={<Plus />} onClick={() => setIsCreating(true)}>
                  New skill
                </Button>
              )}
            </>
          }
        />
        {query.status === 'success' && <DraftsOfDeleted listed={skills} />}
        <Section
          title="Your skills"
          count={query.status === 'success' && custom.length}
          isRefreshing={query.status === 'success' && query.isFetching}
        >
          <LoadedList
            query={query}
            name="your skills"
            items={custom}
            loading={<TableSkeleton label="Loading skills" rows={12} />}
            empty={
              <NoSkills>
                {isSearching
                  ? 'No custom skills match your search.'
                  : 'No custom skills yet. Create one or fork a built-in.'}
              </NoSkills>
            }
          >
            {table(custom)}
          </LoadedList>
        </Section>
        {/* Their place follows from how many skills the workspace has. */}
        {query.status !== 'pending' && (
          <Section title="Built-in skills" count={builtIn.length}>
            {builtIn.length > 0 ? (
              table(builtIn)
            ) : (
              <NoSkills>
                {isSearching ? 'No built-in skills match your search.' : 'No built-in skills available.'}
              </NoSkills>
            )}
          </Section>
        )}
      </div>
      <CreateSkillDialog open={isCreating} onOpenChange={setIsCreating} existingSkills={skills} />
      <ForkSkillDialog skill={forked} onClose={() => setForked(null)} existingSkills={skills} />
      <DeleteSkillDialog skill={deleted} onClose={() => setDeleted(null)} />
    </div>
  )
}

/** Somebody has deleted them, and the user still has words of them. */
function DraftsOfDeleted({ listed }: { listed: readonly WorkspaceSkill[] }) {
  // Slugs without the workspace in front, so they can be compared with those of the list.
  const drafted = useDraftedSkills(useAuth().activeWorkspaceId ?? '')
  // Inside the filter `drafted` is a single slug and hides the list of the same name. The link
  // needs the whole slug, while the text shows only its last part: 'marketing/ads' reads 'Ads'.
  return drafted
    .filter((drafted) => !listed.some(({ slug }) => slug === drafted))
    .map((slug) => (
      <p key={slug} className="rounded-lg bg-warning/10 px-3 py-2">
        You have unsaved changes of{' '}
        <Link to={skillEditPath(slug)} className="font-medium underline">
          {formatSkillName(slug.split('/').at(-1)!)}
        </Link>
        , which isn’t listed.
      </p>
    ))
}

interface SectionProps {
  title: string
  /** None while nobody knows it. */
  count: number | false
  /**
   * Only the user's own skills pass this, and only after a first success, so the first loading
   * shows the skeleton and not this text.
   */
  isRefreshing?: boolean
  children: ReactNode
}

/**
 * The count is compared with false, because 0 is a known count and has to be shown.
 */
const Section = ({ title, count, isRefreshing = false, children }: SectionProps) => (
  <section className="flex flex-col gap-2">
    <header className="flex items-baseline gap-2">
      <h2 className="text-sm font-semibold">{title}</h2>
      {count !== false && <span className="text-sm text-muted-foreground">{countText(count, 'skill')}</span>}
      {isRefreshing && <output className="ml-auto text-xs text-muted-foreground">Refreshing skills…</output>}
    </header>
    {children}
  </section>
)

const NoSkills = ({ children }: { children: string }) => (
  <SettingsCard className="px-4 py-8 text-center text-muted-foreground">{children}</SettingsCard>
)

interface SkillsTableProps {
  skills: readonly WorkspaceSkill[]
  /**
   * When false, both the heading and the cells of the actions are missing; the two have to go
   * together.
   */
  canManage: boolean
  onFork: (skill: WorkspaceSkill) => void
  onEdit: (skill: WorkspaceSkill) => void
  onDelete: (skill: WorkspaceSkill) => void
}

/** Where the table is narrow, what a skill is for stands below its name, and all else on its page. */
const wideClass = '@max-[44rem]:hidden'
/**
 * The widths are those of the container, not of the window. At 50rem only the slug is hidden;
 * below 44rem category, version and the description's own column go too, which leaves the name and
 * the actions.
 */
const widestClass = '@max-[60rem]:hidden'
/**
 * The counterpart of `wideClass`: the description is rendered twice in each row, and these two
 * classes show one of them at a time.
 */
const narrowClass = '@min-[44rem]:hidden'

/**
 * Each heading and its cells carry the same hiding class, and the cells follow the order of
 * `columns`. A change to one side alone would shift the columns against each other. Spreading
 * false adds no column.
 */
const SkillsTable = ({ skills, canManage, onFork, onEdit, onDelete }: SkillsTableProps) => (
  <SettingsTable
    className="min-w-0 [&_td]:h-10 [&_td]:py-1.5"
    columns={{
      Name: '@min-[44rem]:w-48',
      Category: cn(wideClass, 'w-28'),
      Slug: cn(widestClass, 'w-62'),
      Version: cn(wideClass, 'w-20'),
      Description: wideClass,
      ...(canManage && { Actions: 'w-20 text-right' }),
    }}
  >
    {skills.map((skill) => {
      // Category, version and description may be missing, and a dash stands in their columns then.
      // Below the name a missing description simply leaves the paragraph empty.
      const { slug, name, category, version, description } = skill
      // The link of the name is stretched over the row by its `after` area. The menu of actions is
      // therefore raised with `z-1`; beneath that area, a click on it would open the skill.
      // Built-in skills, including those without a source, offer only Fork, the others Edit and
      // Delete.
      return (
        <tr key={slug} className={settingsLinkRowClass}>
          <td>
            {/* Its area covers the whole row. */}
            <Link
              to={skillDetailPath(slug)}
              className="block truncate font-medium after:absolute after:inset-0 focus-visible:outline-none focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-ring"
            >
              {formatSkillName(name)}
            </Link>
            <p className={cn(narrowClass, 'line-clamp-2 text-sm text-muted-foreground')}>{description}</p>
          </td>
          <td className={cn(wideClass, 'truncate text-sm text-muted-foreground')}>
            {category ? formatSkillCategory(category) : '—'}
          </td>
          <td className={cn(widestClass, 'truncate font-mono text-xs text-muted-foreground')}>{slug}</td>
          <td className={cn(wideClass, 'text-sm text-muted-foreground tabular-nums')}>
            {version ? `v${version}` : '—'}
          </td>
          <td className={wideClass}>
            <p className="line-clamp-2 text-sm">{description || '—'}</p>
          </td>
          {canManage && (
            <td className="text-right">
              <ActionsMenu label="Skill actions" className="relative z-1">
                {isBuiltInSkill(skill) ? (
                  <MenuItem icon={<GitFork />} onSelect={() => onFork(skill)}>
                    Fork
                  </MenuItem>
                ) : (
                  <>
                    <MenuItem icon={<Pencil />} onSelect={() => onEdit(skill)}>
                      Edit
                    </MenuItem>
                    <MenuItem danger icon={<Trash2 />} onSelect={() => onDelete(skill)}>
                      Delete
                    </MenuItem>
                  </>
                )}
              </ActionsMenu>
            </td>
          )}
        </tr>
      )
    })}
  </SettingsTable>
)
