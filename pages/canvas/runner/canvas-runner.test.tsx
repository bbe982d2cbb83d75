// @vitest-environment happy-dom
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { CanvasRunner } from './canvas-runner'

afterEach(cleanup)

// A bundle without runtime_modules and one that is null both leave the program null, so the two
// reach the same message although bundleError is false; undefined would still mean that the bundle
// is being read.
it.each([{ bundle: 'canvas' }, null])('says so when all that comes of a version is %j', (bundle) => {
  render(
    <CanvasRunner
      canvasId="C"
      name="Sales"
      version={1}
      user={{ id: '', name: '' }}
      capabilities={[]}
      storage={{ personal: false, shared: false }}
      stamp={false}
      bundle={bundle}
      bundleError={false}
      handlers={{ action: async () => null, storage: async () => null }}
    />,
  )
  expect(screen.getByText("Couldn't load this canvas version.")).toBeTruthy()
})
