/*
 * Follows values from the setup form into the configuration of a server, and headers into the
 * editor's rows and back. The rows come from the real catalogue, so these tests also hold its
 * templates to account. Throughout, a secret appears as a "${NAME}" reference, and a value typed
 * in the clear must not survive.
 */
import { expect, it } from 'vitest'
import { findMcpServer } from '../mcp-catalog'
import {
  buildMcpServerConfig,
  headerRowsFromHeaders,
  headersFromRows,
  humanizeEnvLabel,
  newAuthorizationRow,
  renameHeaderRow,
} from './mcp-config'

/**
 * The `!` expects the id to be in the catalogue; a misspelt one fails inside the build, not with a
 * clear message.
 */
const build = (id: string, values: Record<string, string> = {}) =>
  buildMcpServerConfig(findMcpServer(id)!, values)

it('fills addresses and headers with what was entered, and names secrets instead of holding them', () => {
  expect(build('intercom', { region: 'eu.', key: 'INTERCOM_ACCESS_TOKEN' })).toEqual({
    transport: 'remote',
    url: 'https://mcp.eu.intercom.com/mcp',
    headers: { Authorization: 'Bearer ${INTERCOM_ACCESS_TOKEN}' },
  })
  // Spaces and closing slashes are cut off before the path is added, else the address would hold
  // "//api".
  expect(build('elastic', { url: ' https://kibana.example// ', key: 'K' })).toMatchObject({
    url: 'https://kibana.example/api/agent_builder/mcp',
    headers: { Authorization: 'ApiKey ${K}' },
  })
  expect(build('datadog', { site: 'datadoghq.eu' })).toMatchObject({ auth: 'oauth' })
  expect(build('deepwiki')).toEqual({ transport: 'remote', url: findMcpServer('deepwiki')!.url })
  // The variable keeps the name the package reads, while the secret behind it may be called
  // anything.
  expect(build('brave_search', { BRAVE_API_KEY: 'MY_KEY' })).toMatchObject({
    command: 'npx',
    env: { BRAVE_API_KEY: '${MY_KEY}' },
  })
  // Without fields there is no `env` at all, not an empty one.
  expect(Object.keys(build('repomix'))).toEqual(['transport', 'command', 'args'])
})

// The shop's domain has no pattern of its own, so "my shop" passes as a field and fails only once
// the whole address is put together.
it.each([
  ['notion', {}, 'Notion has no setup fields.'],
  ['zoho', {}, 'Zoho has no setup fields.'],
  ['intercom', { region: 'asia.', key: 'K' }, 'Choose a Region.'],
  ['intercom', { region: '', key: '1-K' }, 'Choose a secret for Access token.'],
  ['n8n', { url: 'http://n8n.example', key: 'K' }, 'Enter a valid Server URL.'],
  ['shopify_storefront', { store_domain: 'my shop' }, 'The MCP URL must be an HTTPS URL.'],
])('says what is wrong with the values for %s: %j', (id, values, message) => {
  expect(() => build(id, values as Record<string, string>)).toThrow(message)
})

// A label that starts with a digit, or isn't written like a variable, stays as it is.
it.each([
  ['CLICKHOUSE_PORT', ['CLICKHOUSE_HOST', 'CLICKHOUSE_PORT', 'CLICKHOUSE_USER'], 'Port'],
  ['BRAVE_API_KEY', ['BRAVE_API_KEY'], 'Brave API key'],
  ['AWS_ACCESS_KEY_ID', ['AWS_ACCESS_KEY_ID', 'AWS_SECRET_ACCESS_KEY'], 'Access key ID'],
  ['302AI_API_KEY', ['302AI_API_KEY'], '302AI_API_KEY'],
  ['API key', ['API key'], 'API key'],
])('captions %s among %j', (label, all, caption) => {
  expect(humanizeEnvLabel(label, all)).toBe(caption)
})

it('carries headers through the editor, but no value that was typed in the clear', () => {
  // One header of each sort: a reference with text before it, a plain number, and a value in the
  // clear. The last comes back as a row without secret or literal, so saving demands a choice.
  const headers = { Authorization: 'Token token=${PAGER}', 'X-Limit': '12345', 'X-Key': 'sk-in-the-clear' }
  const rows = headerRowsFromHeaders(headers)
  expect(rows).toEqual([
    { key: 'Authorization', secret: 'PAGER', prefix: 'Token token=' },
    { key: 'X-Limit', secret: '', prefix: '', literal: '12345' },
    { key: 'X-Key', secret: '', prefix: '' },
  ])
  expect(() => headersFromRows(rows)).toThrow('Choose a secret for X-Key.')
  const chosen = [
    ...rows,
    { key: ' X-Key ', secret: 'NEW', prefix: '' },
    { key: ' ', secret: 'S', prefix: '' },
  ]
  // The filter removes the unfilled X-Key row, while " X-Key " with its spaces stays and is
  // trimmed. The row with a blank name is dropped although it has a secret.
  expect(headersFromRows(chosen.filter(({ key, secret }) => key !== 'X-Key' || secret))).toEqual({
    Authorization: 'Token token=${PAGER}',
    'X-Limit': '12345',
    'X-Key': '${NEW}',
  })
  expect(() => headersFromRows([{ key: 'x-limit', secret: '', prefix: '', literal: '12a' }])).toThrow(
    'x-limit must be a number.',
  )
})

// Only the "Bearer " put there by the renaming is taken away again; a prefix like "Token " stays
// whatever the header is called.
it('sends an authorization header as a bearer token unless something else stands before it', () => {
  const row = { ...newAuthorizationRow(), key: 'X-Api-Key', prefix: '' }
  const renamed = renameHeaderRow(row, 'authorization')
  expect(renamed.prefix).toBe('Bearer ')
  expect(renameHeaderRow(renamed, 'X-Api-Key').prefix).toBe('')
  expect(renameHeaderRow({ ...renamed, prefix: 'Token ' }, 'X-Api-Key').prefix).toBe('Token ')
})
