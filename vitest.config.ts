import { readdirSync, readFileSync } from 'node:fs'
import { defineConfig } from 'vitest/config'
import client from './package.json' with { type: 'json' }
import { moveDate, NOW } from './tests/support/clock.ts'
import vite from './vite.config.ts'

const tests = ['src', 'service', 'scripts'].flatMap((room) =>
  readdirSync(room, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.test.ts'))
    .map((file) => `${room}/${file}`),
)
/** Tests that mount a component or sign in get a simulated page. Other tests can ask for one in their first line. */
const NEEDS_PAGE =
  /^\/\/ @vitest-environment happy-dom$|from '(@vue\/test-utils|.*tests\/support\/(client|picture|requests|service)(\.ts)?)'/m
const needsPage = (file: string) => NEEDS_PAGE.test(readFileSync(file, 'utf8'))

/** A setup file wouldn't be enough: `vi.useRealTimers` would return to the machine's date. */
const startTestClock = `(${moveDate})(${NOW - Date.now()})`

const common = {
  execArgv: [`--import=data:text/javascript,${encodeURIComponent(startTestClock)}`],
  restoreMocks: true,
  unstubGlobals: true,
  // Generous, because machines can be busy; a test that passes doesn't wait for them
  testTimeout: 120_000,
  hookTimeout: 120_000,
  retry: process.env.CI ? 1 : 0,
  expect: { poll: { timeout: 60_000 } },
}

// Another time zone than the sample runners', so that a test fails if code uses the machine's day. Threads take it over
// from this process.
process.env.TZ = 'America/New_York'

export default defineConfig({
  ...(await vite({ command: 'serve', mode: 'test' })),
  test: {
    silent: 'passed-only',
    projects: [
      {
        extends: true,
        test: {
          ...common,
          name: 'rules',
          include: tests.filter((file) => !needsPage(file)),
          environment: 'node',
          isolate: false,
        },
      },
      {
        extends: true,
        test: {
          ...common,
          name: 'pages',
          include: tests.filter(needsPage),
          environment: 'happy-dom',
          // Each test file loads its own modules. Threads start faster than processes, and bundled dependencies load
          // faster than thousands of small files.
          pool: 'threads',
          deps: {
            optimizer: {
              client: {
                enabled: true,
                include: [...Object.keys(client.dependencies), '@vue/test-utils'],
                // The package has a separate entry for Node, which must be used.
                exclude: ['fflate'],
              },
            },
          },
          environmentOptions: {
            happyDOM: {
              settings: {
                fetch: {
                  // Files that the client loads by their built address are in `src`.
                  virtualServers: [{ url: '/src', directory: 'src' }],
                  // Browsers add this header to requests that bypass the cache. Without it, answers with status 304
                  // never arrive.
                  requestHeaders: [{ headers: { 'Cache-Control': 'no-cache' } }],
                },
              },
            },
          },
          globalSetup: ['tests/support/shared-service.ts'],
          setupFiles: ['tests/support/unit-setup.ts'],
        },
      },
    ],
  },
})
