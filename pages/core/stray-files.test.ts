// @vitest-environment happy-dom
import { createEvent, fireEvent } from '@testing-library/react'
import { expect, it } from 'vitest'
import { refuseStrayFiles } from './stray-files'

it('keeps the browser from opening dropped files, and leaves all else to whoever takes it', () => {
  refuseStrayFiles()
  const place = document.createElement('div')
  // The event bubbles on to the window after this, where the refusal finds defaultPrevented set
  // and leaves dropEffect at 'copy'.
  place.addEventListener('dragover', (event) => event.preventDefault())
  document.body.append(place)
  const dragOver = (target: Element, type: string) => {
    const event = createEvent.dragOver(target, { dataTransfer: { types: [type], dropEffect: 'copy' } })
    fireEvent(target, event)
    return [event.defaultPrevented, (event as DragEvent).dataTransfer?.dropEffect]
  }
  expect(dragOver(document.body, 'Files')).toEqual([true, 'none'])
  expect(dragOver(place, 'Files')).toEqual([true, 'copy'])
  // Without 'Files' among the types the listener returns before it touches the event, so dragged
  // text keeps its default handling.
  expect(dragOver(document.body, 'text/plain')).toEqual([false, 'copy'])
})
