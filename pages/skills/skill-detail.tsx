import { ArrowLeft, GitFork, Pencil, Sparkles, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useNavigate, useParams } from 'react-router'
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
import { Button } from '@/ui/button'
import { LoadedList } from '@/ui/loaded-list'
import { narrowPageContentClass } from '@/ui/page-layout'
import { EmptyState } from '@/ui/states'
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

function SkillPage({ skill, skills }: { skill: WorkspaceSkill; skills: readonly WorkspaceSkill[] }) {
  const { canAny } = usePermissions()
  const navigate = useNavigate()
  const [dialog, setDialog] = useState<'fork' | 'delete'>()
  const { slug, name, category, version, description } = skill
  const facts = [
    isBuiltInSkill(skill) ? 'Built-in skill' : 'Skill of this workspace',
    category && formatSkillCategory(category),
  ].filter(Boolean)
  const closeDialog = () => setDialog(undefined)
  return (
    <>
      <header className="flex flex-wrap items-start gap-x-4 gap-y-3">
        <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-primary-soft text-primary [&_.lucide]:size-5">
          <Sparkles />
        </span>
        <div className="min-w-48 flex-1">
          <h1 className="text-xl leading-6 font-semibold tracking-tight wrap-anywhere">
            {formatSkillName(name)}
          </h1>
          <p className="mt-0.5 flex flex-wrap items-baseline gap-x-1.5 text-sm text-muted-foreground">
            {facts.join(' · ')} ·<span className="font-mono text-xs wrap-anywhere">{slug}</span>
            {version && `· v${version}`}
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
                <Button
                  variant="ghost"
                  icon={<Trash2 />}
                  className="text-danger hover:text-danger"
                  onClick={() => setDialog('delete')}
                >
                  Delete
                </Button>
                <Button
                  variant="primary"
                  icon={<Pencil />}
                  onClick={() => void navigate(skillEditPath(slug))}
                >
                  Edit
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
      {/* The last of the page: the workspace's own words may take the place of longer ones. */}
      <p className="max-w-prose text-md wrap-anywhere whitespace-pre-line">
        {description || 'No description available.'}
      </p>
    </>
  )
}
