/*
 * Gathers the plugins that the neighbouring modules make into one list, with new instances at each
 * call.
 */
import type { Plugin } from 'vite'
import { bundleVersion } from './bundle-version.ts'
import { compiledEarly } from './compiled-early.ts'
import { compressedFiles } from './compressed.ts'
import { contentPolicy } from './content-policy.ts'
import { fakeHost } from './fake-host.ts'
import { firstFrames } from './first-frames.ts'
import { landingTexts } from './landing-texts.ts'
import { legacyStyles } from './legacy-styles.ts'
import { licences } from './licences.ts'
import { lookBehinds } from './look-behinds.ts'
import { offlineFiles } from './offline-files.ts'
import { sidePages } from './side-pages.ts'

/**
 * Preview requests pass `compressedFiles` before `fakeHost`, as in this list. `contentPolicy` and
 * `lookBehinds` run late because of their own `order: 'post'`.
 */
export const pageParts = (): Plugin[] => [
  sidePages(),
  landingTexts(),
  firstFrames(),
  contentPolicy(),
  bundleVersion(),
  legacyStyles(),
  licences(),
  lookBehinds(),
  offlineFiles(),
  compiledEarly(),
  compressedFiles(),
  fakeHost(),
]
