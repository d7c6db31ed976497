// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import {
  buildAppUrl,
  buildJoinUrl,
  buildSignupUrl,
  nativeCallbackUrl,
  nativeUrlToWebUrl,
  PUBLIC_SITE_ORIGIN as site,
  signupUrlPath,
} from './links'

// The expected links start with the imported origin, so they hold for whichever origin the build
// has. The invalid code '—！' has no letters or digits: it is cleaned to an empty text, which is
// then left out like an empty parameter.
test.each([
  ['a link leaves out an empty parameter', buildAppUrl('join', { code: '' }), `${site}/app/join`],
  [
    'a link keeps the parameter 0 and leaves out null',
    buildAppUrl('/app//t/3', { from: 0, to: null }),
    `${site}/app/t/3?from=0`,
  ],
  [
    'a path such as /apple, which only begins like /app, is put below /app',
    buildAppUrl('/apple'),
    `${site}/app/apple`,
  ],
  [
    'the path to a signup has the invite code in capitals, without hyphens',
    signupUrlPath(7, 42, 'x-9y'),
    '/app/t/7/signup/42?code=X9Y',
  ],
  [
    'a link to a signup leaves out an invalid invite code',
    buildSignupUrl(7, 42, '—！'),
    `${site}/app/t/7/signup/42`,
  ],
  [
    'a link to join a team has the invite code in capitals, without hyphens or spaces',
    buildJoinUrl('ab-12 cd'),
    `${site}/app/join?code=AB12CD`,
  ],
  [
    'a link back to the native app encodes the code and leaves out an empty state',
    nativeCallbackUrl('garmin', { code: 'a&b', state: '' }),
    'strivon://app/oauth/garmin/callback?code=a%26b',
  ],
])('%s', (_, link, expected) => expect(link).toBe(expected))

test('a link into the app is turned into the same page on the web, and never into another site', () => {
  const webUrl = (address: string) => nativeUrlToWebUrl(address).href
  expect(webUrl(nativeCallbackUrl('garmin', { code: 'c', state: 's' }))).toBe(
    `${site}/app/oauth/garmin/callback?code=c&state=s`,
  )
  expect(webUrl('strivon://app')).toBe(`${site}/app`)
  expect(webUrl('strivon://app//evil.example/x#t')).toBe(`${site}/app/evil.example/x#t`)
  // Here the host is empty and the path is //evil.example. Unless the slashes are merged into one,
  // resolving that path against the site would take evil.example as the host.
  expect(webUrl('strivon:////evil.example')).toBe(`${site}/evil.example`)
  expect(webUrl('https://elsewhere.example/a')).toBe('https://elsewhere.example/a')
  expect(() => webUrl('no address')).toThrow(/invalid url/i)
})

test('links lead to the site that the build names, wherever the page itself is hosted', async () => {
  vi.stubEnv('VITE_PUBLIC_SITE_ORIGIN', 'https://strivon.example')
  // The origin is computed once, when the module loads, so the variable must be set before a fresh
  // import; the functions imported at the top keep the earlier origin. The variable counts only
  // while the service's address has no origin, which would take precedence.
  vi.resetModules()
  expect((await import('./links')).buildJoinUrl('x1')).toBe('https://strivon.example/app/join?code=X1')
})
