/*
 * Checks `rowActions` against a table in which each case varies a base message or a base offer,
 * comparing the permitted actions as one string of names.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '../engine/message/chat-message'
import { rowActions } from './row-actions'

/**
 * A well-formed UUID, since a message with any other id, such as 'user-local-1', is offered
 * nothing.
 */
const id = '00000000-0000-4000-8000-000000000001'
const offered = { currentUserId: 'me', isPeopleChat: true, canReact: true, canEdit: true, canDiscuss: true }
const own = { id, isUser: true, senderUserId: 'me', status: 'done' } as ChatMessage

test.each([
  ['their own message', own, offered, 'react discuss edit'],
  ['their own in an agent thread', own, { ...offered, isPeopleChat: false }, 'react discuss'],
  ["somebody else's", { ...own, senderUserId: 'ann' }, offered, 'react discuss'],
  ['one that waits', { ...own, status: 'queued' as const }, offered, 'react'],
  ['one that the backend has not named', { ...own, id: 'user-local-1' }, offered, ''],
  ["an agent's", { ...own, isUser: false }, offered, 'react copy discuss'],
  ['one that is being written', { ...own, isUser: false, isStreaming: true }, offered, ''],
  ['an error', { ...own, isUser: false, isError: true }, offered, ''],
  ['any, where nobody is signed in', own, { ...offered, currentUserId: undefined }, ''],
])('with %s the viewer can do this', (_, message, offered, expected) => {
  // The names come in the order of the returned object's keys, so the expected strings must list
  // them as react, copy, discuss, edit.
  const actions = Object.entries(rowActions(message, offered))
  expect(
    actions
      .filter(([, can]) => can)
      .map(([name]) => name)
      .join(' '),
  ).toBe(expected)
})
