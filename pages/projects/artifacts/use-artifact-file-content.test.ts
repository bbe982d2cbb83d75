// @vitest-environment happy-dom
import { cleanup } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { showPage } from '@/workspace/testing'
import { useArtifactFile } from './use-artifact-file-content'

afterEach(cleanup)

test('a file of a repository is read as one also from the main tree', () => {
  const projects = [{ id: 'P', file_system_type: 'git' as const }]
  const page = showPage(() => useArtifactFile({ filePath: 'a.ts' }, 'P'), { projects })
  expect(page.value()?.fileSystemType).toBe('git')
})
