import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { connect } from 'node:net'
import { join } from 'node:path'
import { expect } from '@playwright/test'
import { isInstalled } from './installed.ts'

const FIREFOX = 'firefox-esr'
export const hasFirefox = isInstalled(FIREFOX)

const SETTINGS = (home: string) => ({
  // Firefox takes a free port and writes it into the profile.
  'marionette.port': 0,
  'browser.download.folderList': 2,
  'browser.download.dir': home,
})

/** Drives Debian's Firefox through Marionette: WebDriver commands over a socket, each preceded by its length. */
export async function openFirefox(home: string) {
  await mkdir(home, { recursive: true })
  const settings = Object.entries(SETTINGS(home)).map(
    (setting) => `user_pref(${setting.map((part) => JSON.stringify(part)).join(', ')});\n`,
  )
  await writeFile(join(home, 'user.js'), settings)
  const browser = spawn(FIREFOX, ['--headless', '--marionette', '--profile', home], {
    stdio: 'ignore',
    env: { ...process.env, HOME: home },
  })
  let port = ''
  await expect(async () => {
    port = await readFile(join(home, 'MarionetteActivePort'), 'utf8')
    expect(port).toMatch(/\d/)
  }).toPass({ timeout: 30_000 })
  const socket = connect(Number(port), '127.0.0.1')

  let received = Buffer.alloc(0)
  async function answer() {
    for (;;) {
      const colon = received.indexOf(':')
      const end = colon + 1 + Number(received.subarray(0, colon))
      if (colon > 0 && received.length >= end) {
        const text = received.subarray(colon + 1, end).toString()
        received = received.subarray(end)
        return JSON.parse(text)
      }
      // oxlint-disable-next-line no-await-in-loop -- until all of it is here
      received = Buffer.concat([received, ...(await once(socket, 'data'))])
    }
  }
  async function send(command: string, body: object) {
    const text = JSON.stringify([0, 1, `WebDriver:${command}`, body])
    socket.write(`${Buffer.byteLength(text)}:${text}`)
    const [, , error, result] = await answer()
    if (error) throw new Error(`Firefox, ${command}: ${error.message}`)
    return result
  }
  // Firefox sends a greeting first.
  await answer()
  await send('NewSession', {})

  return {
    open: (url: string) => send('Navigate', { url }),
    /** Runs `work` in the page, like `page.evaluate`. */
    async run<Args extends unknown[], Result>(
      work: (...args: Args) => Promise<Result> | Result,
      ...args: Args
    ) {
      const { value } = await send('ExecuteScript', { script: `return (${work})(...arguments)`, args })
      return value as Result
    },
    close() {
      socket.destroy()
      browser.kill()
    },
  }
}
