// @vitest-environment happy-dom
import { act, fireEvent, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useTopics } from '@/core/data/shared-lists'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { playBackend, showPage } from '@/workspace/testing'
import { ChannelDescriptionField } from './channel-description-field'

const Channel = () => <ChannelDescriptionField topic={useTopics().topics[0]!} />

const arrive = (description: string) =>
  act(async () => queryClient.setQueryData(queryKeys.discuss.topics('W'), [{ id: 'T', description }]))

it('keeps what is typed when another description arrives, and shows that one otherwise', async () => {
  playBackend()
  showPage(() => null, { topics: [{ id: 'T', description: 'Plans' }], screen: <Channel /> })
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  await arrive('Plans for May')
  expect(field.value).toBe('Plans for May')
  fireEvent.change(field, { target: { value: 'Plans for June' } })
  await arrive('Plans for spring')
  expect(field.value).toBe('Plans for June')
})
