// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { FileTreeRow } from './file-tree-rows'

afterEach(cleanup)

it('opens a folder also by a double click', () => {
  const onToggle = vi.fn<(path: string, isOpen: boolean) => void>()
  render(
    <FileTreeRow
      row={{
        kind: 'entry',
        key: 'docs',
        path: 'docs',
        depth: 0,
        node: { name: 'docs', type: 'folder' },
        isOpen: false,
      }}
      isStop
      onToggle={onToggle}
      selectedFilePath={null}
      selectedFolderPath=""
      onFileSelect={() => {}}
      onFolderSelect={() => {}}
      onOpenDialog={() => {}}
    />,
  )
  // A browser sends two clicks for a double click, with `detail` 1 and then 2. The row's `isOpen`
  // stays false here, so if the second were not ignored, it would show up as another `['docs',
  // true]` call.
  for (const detail of [1, 2]) fireEvent.click(screen.getByRole('treeitem'), { detail })
  expect(onToggle.mock.calls).toEqual([['docs', true]])
})
