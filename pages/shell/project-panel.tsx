/*
 * Draws the side panel of a project with a row of tabs above the content of the chosen one. The
 * parent holds the choice: a click goes out through onModeChange and comes back as mode. Files
 * have a tab of their own, and the other modes show a placeholder with their label.
 */
import { RightSidePanel } from '@/chat/right-side-panel'
import type { Project } from '@/core/records'
import { PanelToCome } from '@/ui/page-to-come'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { ProjectFilesTab } from './project-files-tab'
import { PANEL_MODES, type PanelMode } from '@/workspace/project-view'

/**
 * The type asks for a label for every mode, so a new one doesn't compile without it. The order of
 * the tabs comes from PANEL_MODES, not from here.
 */
const PROJECT_PANEL_TABS: Readonly<Record<PanelMode, string>> = {
  threads: 'Threads',
  files: 'Files',
  canvas: 'Canvas',
  tools: 'Tools',
}

interface ProjectPanelProps {
  mode: PanelMode
  onModeChange: (mode: PanelMode) => void
  project: Project
}

/** What belongs to the selected project, beside its page. */
export function ProjectPanel({ mode, onModeChange, project }: ProjectPanelProps) {
  // The class contents gives the tabs no box of their own, so the side panel is laid out as if it
  // stood directly in the parent.
  return (
    <Tabs value={mode} onValueChange={onModeChange} className="contents">
      <RightSidePanel
        label={`${project.name} panel`}
        header={
          <TabList label="Project panel">
            {PANEL_MODES.map((mode) => (
              <Tab key={mode} value={mode}>
                {PROJECT_PANEL_TABS[mode]}
              </Tab>
            ))}
          </TabList>
        }
      >
        <TabPanel value={mode} className="flex">
          {mode === 'files' ? (
            <ProjectFilesTab project={project} />
          ) : (
            <PanelToCome name={PROJECT_PANEL_TABS[mode]} />
          )}
        </TabPanel>
      </RightSidePanel>
    </Tabs>
  )
}
