import { expect, it } from 'vitest'

import { chromiumSwitches, parseSwitches } from './switches'

it('joins lists that the layer, the host and the user give under one name', () => {
  const switches = chromiumSwitches({
    profile: '/data/profile',
    headless: true,
    isRoot: false,
    webSecurity: true,
    schemes: ['orvel'],
    appended: [['disable-features', 'WebRtcAllowH265Send,WebRtcAllowH265Receive']],
    extra: '--host-resolver-rules=MAP localhost:3001 127.0.0.1:4000 --lang=de --headless',
  })
  expect(switches).toContain(
    '--host-resolver-rules=MAP orvel.localhost ~NOTFOUND,MAP localhost:3001 127.0.0.1:4000',
  )
  expect(switches.filter((one) => one.startsWith('--disable-features='))).toEqual([
    expect.stringMatching(/LocalNetworkAccessChecks.*,WebRtcAllowH265Send,WebRtcAllowH265Receive$/),
  ])
  expect(switches).toContain('--lang=de')
  expect(switches).not.toContain('--no-sandbox')
})

it('reads switches whose values hold blanks and equal signs', () => {
  expect(parseSwitches('  --one --two=a b=c  --three ')).toEqual([['one'], ['two', 'a b=c'], ['three']])
  expect(parseSwitches('')).toEqual([])
})
