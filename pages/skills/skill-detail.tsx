/*
 * Shows one skill of the workspace with its description, its details and the actions open to the
 * user. `SkillDetail` looks up the slug from the address in the workspace's skill list, and hands
 * the match to `SkillPage` together with that list, which the fork dialog needs. Without a match,
 * `LoadedList` gets the state of the query and so stands for loading, failure and absence alike.
 * `SkillPage` opens the dialogs for forking and deleting, and sends the user to the editor or back
 * to the list.
 */
import { ArrowLeft, GitFork, Pencil, Sparkles, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Link, useNavigate, useParams } from 'react-router'
import { ROUTES } from '@/core/paths'
import { usePermissions } from '@/core/permissions'
import type { WorkspaceSkill } from '@/core/records'
import {
  findSkillBySlug,
  formatSkillCategory,
  formatSkillName,
  skillEditPath,
  skillSlugFromParams,
} from '@/core/skill-paths'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { LoadedList } from '@/ui/loaded-list'
import { narrowPageContentClass } from '@/ui/page-layout'
import { SettingsCard, SettingsSection } from '@/ui/settings-rows'
import { EmptyState } from '@/ui/states'
import { DeleteSkillDialog, ForkSkillDialog } from './skill-dialogs'
import { isBuiltInSkill } from './skill-library'
import { useWorkspaceSkillList } from './skills-list'

export function SkillDetail() {
  const slug = skillSlugFromParams(useParams())
  const { skills, query } = useWorkspaceSkillList()
  // Undefined while the list loads, when loading fails, and when no skill has this slug. The query
  // passed to `LoadedList` tells these apart, so "Skill not found" belongs to a list that did
  // load.
  const skill = findSkillBySlug(skills, slug)
  const navigate = useNavigate()
  return (
    <div className={`${narrowPageContentClass} flex flex-col items-stretch gap-5`}>
      <Button
        variant="ghost"
        icon={<ArrowLeft />}
        className="-ml-2.5 self-start"
        onClick={() => void navigate(ROUTES.SKILLS)}
      >
        Back to skills
      </Button>
      {skill ? (
        <SkillPage key={skill.slug} skill={skill} skills={skills} />
      ) : (
        <LoadedList
          query={query}
          name="the skill"
          items={[]}
          empty={
            <EmptyState
              icon={<Sparkles />}
              title="Skill not found"
              description={slug ? `"${slug}" is not in the workspace catalog.` : 'No skill specified.'}
            />
          }
        />
      )}
    </div>
  )
}

/**
 * Mounted with the slug as key, so a dialog open for one skill does not stay open for the next.
 * The actions need one of two permissions. A built-in skill can then just be forked, while others
 * can be edited or deleted.
 */
function SkillPage({ skill, skills }: { skill: WorkspaceSkill; skills: readonly WorkspaceSkill[] }) {
  const { canAny } = usePermissions()
  const navigate = useNavigate()
  // One value for both dialogs, so they are never open together; undefined means none. Each dialog
  // gets the skill while it is its turn and null otherwise.
  const [dialog, setDialog] = useState<'fork' | 'delete'>()
  // Category, version and description may be empty: the badges are then left out, and the details
  // show a dash or a note in their place.
  const { slug, name, category, version, description } = skill
  // Serves both dialogs. Leaving the page after a deletion is a separate step in `onDeleted`, so
  // cancelling keeps the user here.
  const closeDialog = () => setDialog(undefined)
  return (
    <>
      <header className="flex flex-wrap items-start gap-x-4 gap-y-3">
        <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-primary-soft text-primary [&_.lucide]:size-5">
          <Sparkles />
        </span>
        <div className="min-w-48 flex-1">
          <p className="text-xs text-muted-foreground">Skill</p>
          <h1 className="text-xl leading-6 font-semibold tracking-tight wrap-anywhere">
            {formatSkillName(name)}
          </h1>
          <p className="mt-1.5 flex flex-wrap items-center gap-1.5 text-muted-foreground">
            <span className="mr-1 font-mono text-xs wrap-anywhere">{slug}</span>
            {category && <Badge>{formatSkillCategory(category)}</Badge>}
            {version && <Badge>v{version}</Badge>}
          </p>
        </div>
        {canAny('isOrgMember', 'isSuperAdmin') && (
          <div className="flex gap-2">
            {isBuiltInSkill(skill) ? (
              <Button icon={<GitFork />} onClick={() => setDialog('fork')}>
                Fork
              </Button>
            ) : (
              <>
                <Button icon={<Pencil />} onClick={() => void navigate(skillEditPath(slug))}>
                  Edit
                </Button>
                <Button
                  variant="ghost"
                  icon={<Trash2 />}
                  className="text-danger hover:text-danger"
                  onClick={() => setDialog('delete')}
                >
                  Delete
                </Button>
              </>
            )}
          </div>
        )}
      </header>
      <ForkSkillDialog
        skill={dialog === 'fork' ? skill : null}
        onClose={closeDialog}
        existingSkills={skills}
      />
      <DeleteSkillDialog
        skill={dialog === 'delete' ? skill : null}
        onClose={closeDialog}
        onDeleted={() => void navigate(ROUTES.SKILLS)}
      />
      {/* Side by side: the workspace's own words may take the place of longer ones, and nothing moves. */}
      <div className="grid items-start gap-5 md:grid-cols-[minmax(0,1fr)_20rem]">
        <SettingsSection title="Description">
          <SettingsCard className="p-4">
            <p className="max-w-prose wrap-anywhere whitespace-pre-line">
              {description || 'No description available.'}
            </p>
          </SettingsCard>
        </SettingsSection>
        <div className="flex min-w-0 flex-col gap-3">
          <SettingsSection title="Details">
            <SettingsCard className="px-4 py-1">
              <dl className="divide-y">
                <Fact label="Name">{formatSkillName(name)}</Fact>
                <Fact label="Slug">
                  <span className="font-mono text-xs break-all">{slug}</span>
                </Fact>
                <Fact label="Category">{category ? formatSkillCategory(category) : '—'}</Fact>
                <Fact label="Version">{version || '—'}</Fact>
              </dl>
            </SettingsCard>
          </SettingsSection>
          <Link to={ROUTES.SKILLS} className="self-start text-sm text-primary hover:underline">
            View all skills
          </Link>
        </div>
      </div>
    </>
  )
}

/**
 * One row of a description list. It renders a term and its value in a `div`, so it has to stand
 * directly inside a `dl`.
 */
const Fact = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="flex items-baseline gap-2 py-2 text-sm">
    <dt className="w-15 shrink-0 text-muted-foreground">{label}</dt>
    <dd className="min-w-0 wrap-anywhere">{children}</dd>
  </div>
)
