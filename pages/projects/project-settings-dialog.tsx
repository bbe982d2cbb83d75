/*
 * Shows the settings of one project in a dialog: a tab for its name and, unless the project is
 * personal, one for who has access. The parent owns the chosen tab, the member lists and the
 * saving; only the draft of the name and the last rename error are kept here. Member changes go
 * straight to `setMembers`, while a new name waits until the form is submitted.
 */
import { useState } from 'react'
import type { ProjectSettingsSection } from '@/workspace/outlet-context'
import { messageOf } from '@/core/message-of'
import type { OrgGroup, OrgUser, Project } from '@/core/records'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { AccessChoice } from './access-choice'

interface ProjectSettingsDialogProps {
  section: ProjectSettingsSection
  onSectionChange: (section: ProjectSettingsSection) => void
  onClose: () => void
  project: Project
  /** Rejects when it fails. */
  onRename: (projectId: string, name: string) => Promise<void>
  directory: { users: readonly OrgUser[]; groups: readonly OrgGroup[] }
  /**
   * Spread whole into AccessChoice, so these names are also the names of its props. `setMembers`
   * takes people and groups together, never one list alone.
   */
  members: {
    userIds: readonly string[]
    groupIds: readonly string[]
    isLoading: boolean
    error: string | null
    setMembers: (userIds: readonly string[], groupIds: readonly string[]) => void
  }
  /** How many people see the project, by themselves or through a group. */
  accessCount: number
}

export function ProjectSettingsDialog({
  section,
  onSectionChange,
  onClose,
  project,
  onRename,
  directory,
  members,
  accessCount,
}: ProjectSettingsDialogProps) {
  // The dialog is open as long as it is mounted, so the parent has to stop drawing it on
  // `onClose`. A personal project is held on the general tab, because a `members` section would
  // select a tab that isn't there. The key on ProjectName starts a new draft when the project
  // changes.
  return (
    <Dialog open onOpenChange={onClose} title={project.name} description="Project settings" size="lg">
      <Tabs value={project.is_personal ? 'general' : section} onValueChange={onSectionChange}>
        <TabList label="Project settings sections">
          <Tab value="general">General</Tab>
          {!project.is_personal && <Tab value="members">Members {accessCount || null}</Tab>}
        </TabList>
        <TabPanel value="general" className="pt-4">
          <ProjectName key={project.id} project={project} onRename={onRename} />
        </TabPanel>
        <TabPanel value="members" className="flex flex-col gap-3 pt-4">
          <p className="text-muted-foreground">
            People and groups added here can see every thread in this project.
          </p>
          <p role="alert" className="text-danger empty:hidden">
            {members.error}
          </p>
          {members.isLoading ? (
            <Spinner />
          ) : (
            <AccessChoice {...directory} {...members} onChange={members.setMembers} />
          )}
        </TabPanel>
      </Tabs>
    </Dialog>
  )
}

function ProjectName({ project, onRename }: Pick<ProjectSettingsDialogProps, 'project' | 'onRename'>) {
  // Read from the project on mount only, so a name that changes elsewhere does not overwrite what
  // is being typed.
  const [name, setName] = useState(project.name)
  const [error, setError] = useState<string | null>(null)
  // Blank text and added outer spaces are no change: for a project named `Atlas`, ` Atlas ` leaves
  // the button disabled.
  const isChanged = name.trim() !== '' && name.trim() !== project.name
  // Failures are caught inside, which lets the submit handler drop the promise.
  const rename = async () => {
    setError(null)
    try {
      // The draft stays as typed; once the parent hands down the new name, `isChanged` turns false
      // and the button is disabled.
      await onRename(project.id, name.trim())
    } catch (failure) {
      setError(messageOf(failure, "Couldn't rename the project"))
    }
  }
  return (
    <form
      onSubmit={(event) => {
        // Otherwise the browser would send the form itself and load the page anew.
        event.preventDefault()
        if (isChanged) void rename()
      }}
    >
      <Field label="Project name" error={error}>
        <div className="grid grid-cols-[1fr_auto] gap-2">
          <Input value={name} onChange={(event) => setName(event.target.value)} />
          <Button type="submit" disabled={!isChanged} className="h-8">
            Rename
          </Button>
        </div>
      </Field>
    </form>
  )
}
