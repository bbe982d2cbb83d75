// @vitest-environment happy-dom
import { cleanup } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { reloadProjectFilesSilently } from '@/chat/place/selected-project-files'
import { showPage } from '@/workspace/testing'
import { useArtifactFile, useArtifactFileContent } from './use-artifact-file-content'

afterEach(cleanup)

test('a file of a repository is read as one also from the main tree', () => {
  // The file below names no session, which would by itself make it 'git', so the answer can only
  // come from this cached project.
  const projects = [{ id: 'P', file_system_type: 'git' as const }]
  const page = showPage(() => useArtifactFile({ filePath: 'a.ts' }, 'P'), { projects })
  expect(page.value()?.fileSystemType).toBe('git')
})

test('a text that was changed without a word is shown anew', async () => {
  let held = 'Before'
  // Encodes `held` at the time of each call, so a later read finds the later text.
  const projectFilesRead = async () => ({ success: true, contentBase64: btoa(held) })
  vi.stubGlobal('desktopBridge', { projectFilesSync: vi.fn(), projectFilesRead })
  // With any `content` of its own the artifact would be shown as it is, and its file never loaded.
  const artifact = {
    id: 'A',
    identifier: '',
    type: '',
    title: '',
    content: '',
    lastUpdateTime: 0,
    filePath: 'a.ts',
  }
  const file = { workspaceId: 'W', projectId: 'P', sessionId: 'S', filePath: 'a.ts' }
  const page = showPage(() => useArtifactFileContent(artifact, file).displayArtifact.content)
  await expect.poll(page.value).toBe('Before')
  held = 'After'
  // Changing `held` tells the page nothing. This call makes it read again, and the poll waits for
  // that read.
  reloadProjectFilesSilently()
  await expect.poll(page.value).toBe('After')
})
