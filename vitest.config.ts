import { readdirSync, readFileSync } from 'node:fs'
import { defineConfig } from 'vitest/config'
import client from './package.json' with { type: 'json' }
import vite from './vite.config.ts'

const tests = ['src', 'service', 'scripts'].flatMap((room) =>
  readdirSync(room, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.test.ts'))
    .map((file) => `${room}/${file}`),
)
/** Whoever mounts something or signs a page in has one around it; any other test asks for it in its first line. */
const NEEDS_PAGE =
  /^\/\/ @vitest-environment happy-dom$|from '(@vue\/test-utils|.*tests\/support\/(client|picture|requests|service)(\.ts)?)'/m
const needsPage = (file: string) => NEEDS_PAGE.test(readFileSync(file, 'utf8'))

const common = {
  restoreMocks: true,
  unstubGlobals: true,
  // What a page does by itself takes as long as the machine is busy.
  testTimeout: 30_000,
  retry: process.env.CI ? 1 : 0,
  expect: { poll: { timeout: 15_000 } },
} as const

// A runner's day must not depend on the machine's: it is another one than the sample's. Threads have that of their process.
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
          // Each file has modules of its own: a thread begins sooner than a process, and one file is read sooner than
          // the thousands that icons and controls consist of.
          pool: 'threads',
          deps: {
            optimizer: {
              client: {
                enabled: true,
                include: [...Object.keys(client.dependencies), '@vue/test-utils'],
                // For Node it is another file, which finds its own way.
                exclude: ['fflate'],
              },
            },
          },
          environmentOptions: {
            happyDOM: {
              settings: {
                fetch: {
                  // What the client fetches by its address in the build lies in `src`.
                  virtualServers: [{ url: '/src', directory: 'src' }],
                  // Browsers add this to what they are not to keep; without it an answer of 304 never arrives.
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
