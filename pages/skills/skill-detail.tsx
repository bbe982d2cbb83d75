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
import { SettingsCard } from '@/ui/settings-rows'
import { DeleteSkillDialog, ForkSkillDialog } from './skill-dialogs'
import { isBuiltInSkill } from './skill-library'
import { useWorkspaceSkillList } from './skills-list'

export function SkillDetail() {
  const slug = skillSlugFromParams(useParams())
  const { skills, query } = useWorkspaceSkillList()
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
            <Card title="Skill not found">
              <p className="text-muted-foreground">
                {slug ? `"${slug}" is not in the workspace catalog.` : 'No skill specified.'}
              </p>
            </Card>
          }
        />
      )}
    </div>
  )
}

function SkillPage({ skill, skills }: { skill: WorkspaceSkill; skills: readonly WorkspaceSkill[] }) {
  const { canAny } = usePermissions()
  const navigate = useNavigate()
  const [dialog, setDialog] = useState<'fork' | 'delete'>()
  const { slug, name, category, version, description } = skill
  const closeDialog = () => setDialog(undefined)
  return (
    <>
      <header className="flex flex-wrap items-start gap-4">
        <span className="grid size-12 shrink-0 place-items-center rounded-xl bg-primary-soft text-primary [&_.lucide]:size-5">
          <Sparkles />
        </span>
        <div className="min-w-48 flex-1">
          <p className="text-xs text-muted-foreground">Skill</p>
          <h1 className="text-xl font-semibold tracking-tight wrap-anywhere">{formatSkillName(name)}</h1>
          <p className="font-mono text-sm wrap-anywhere text-muted-foreground">{slug}</p>
          {(category || version) && (
            <div className="mt-2 flex flex-wrap gap-1.5">
              {category && <Badge>{formatSkillCategory(category)}</Badge>}
              {version && <Badge>v{version}</Badge>}
            </div>
          )}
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
                <Button variant="danger" icon={<Trash2 />} onClick={() => setDialog('delete')}>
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
      <Card title="Description">
        <p className="wrap-anywhere whitespace-pre-line">{description || 'No description available.'}</p>
      </Card>
      <Card title="Details">
        <dl className="grid gap-x-6 gap-y-3 sm:grid-cols-2">
          <Fact label="Name">{formatSkillName(name)}</Fact>
          <Fact label="Slug">
            <span className="font-mono text-sm break-all">{slug}</span>
          </Fact>
          <Fact label="Category">{category ? formatSkillCategory(category) : '—'}</Fact>
          <Fact label="Version">{version || '—'}</Fact>
        </dl>
      </Card>
      <Link to={ROUTES.SKILLS} className="self-start text-primary hover:underline">
        View all skills
      </Link>
    </>
  )
}

const Card = ({ title, children }: { title: string; children: ReactNode }) => (
  <SettingsCard className="p-4">
    <h2 className="mb-2 text-sm font-semibold">{title}</h2>
    {children}
  </SettingsCard>
)

const Fact = ({ label, children }: { label: string; children: ReactNode }) => (
  <div>
    <dt className="text-sm text-muted-foreground">{label}</dt>
    <dd className="wrap-anywhere">{children}</dd>
  </div>
)
