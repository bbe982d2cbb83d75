// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import {
  CANVAS_DRAG_TYPE,
  dropKindOf,
  hasComposerDropData,
  parseChatMediaDragData,
  readCanvasDrag,
  setCanvasDragData,
  setChatMediaDragData,
  setProjectFileDragData,
} from './drag-data'

/**
 * Most cases fill the transfer with the module's own setters, so that what is written and what is
 * read are held against each other.
 */
const drag = (fill: (transfer: DataTransfer) => void) => {
  const transfer = new DataTransfer()
  fill(transfer)
  return transfer
}
const canvas = { id: '00000000-0000-4000-8000-00000000000A', name: 'Plan' }

it.each([
  ['a project file', drag((transfer) => setProjectFileDragData(transfer, 'src/', true)), 'move', true],
  [
    'an attachment',
    drag((transfer) => setChatMediaDragData(transfer, { s3Key: 'a/b', filename: 'b' })),
    'promote',
    false,
  ],
  ['a file of the system', drag((transfer) => transfer.items.add(new File([], 'a'))), 'upload', true],
  ['a canvas', drag((transfer) => setCanvasDragData(transfer, canvas)), 'none', false],
])('%s is known by where it may be dropped', (_, transfer, kind, isForComposer) => {
  // The attachment is set without its file. With one, the composer would take it too, while the
  // kind would stay "promote".
  expect([dropKindOf(transfer), hasComposerDropData(transfer)]).toEqual([kind, isForComposer])
})

it('takes what others wrote into a drag only when it is complete', () => {
  expect(readCanvasDrag(drag((transfer) => setCanvasDragData(transfer, canvas)))).toEqual(canvas)
  // No data, broken JSON and an id that is no UUID all come to null; a missing name alone would
  // become an empty one.
  for (const text of ['', '{', '{"id":"../x"}'])
    expect(readCanvasDrag(drag((transfer) => transfer.setData(CANVAS_DRAG_TYPE, text)))).toBeNull()
  // Both values are trimmed. A blank name falls back to "file", but without a key there is no
  // payload at all.
  expect(parseChatMediaDragData('{"s3Key":" k ","filename":" "}')).toEqual({ s3Key: 'k', filename: 'file' })
  for (const text of ['', 'k', '{"filename":"a"}']) expect(parseChatMediaDragData(text)).toBeNull()
})
