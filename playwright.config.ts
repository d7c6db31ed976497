import { existsSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { defineConfig } from '@playwright/test'

const port = process.env.JOURNEY_PORT ?? '4517'
/** Only this one has a microphone. */
export const chromium = process.env.CHROMIUM || '/usr/bin/chromium'
const shell = process.env.CHROMIUM_SHELL || '/usr/bin/chromium-headless-shell'

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.spec.ts',
  fullyParallel: true,
  // A browser draws with several threads; one for each core would only wait for another.
  workers: Math.ceil(availableParallelism() * 0.6),
  retries: process.env.CI ? 1 : 0,
  reporter: 'list',
  // For machines that are slow or do something else as well
  timeout: 120_000,
  expect: { timeout: 20_000 },
  use: {
    baseURL: `http://localhost:${port}`,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    // Else every journey would fetch all files for offline use; the page's own journey lets it.
    serviceWorkers: 'block',
    trace: 'on-first-retry',
    // The mascot, the pen and what fades in would keep every page drawing; journeys about motion ask for it.
    contextOptions: { reducedMotion: 'reduce' },
    // A new context for each journey would begin with a new process and empty caches.
    reuseContext: true,
    launchOptions: {
      executablePath: existsSync(shell) ? shell : chromium,
      // No journey lasts long enough for what is compiled better to pay for itself.
      args: ['--js-flags=--no-opt,--no-maglev,--no-sparkplug', '--in-process-gpu'],
    },
  },
  webServer: {
    command: `npx vite preview --port ${port} --strictPort --bypass-lock`,
    // The page stands before the service does.
    url: `http://localhost:${port}/api/auth/csrf`,
    reuseExistingServer: !process.env.CI,
  },
})
