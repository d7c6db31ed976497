/*
 * Holds the folders on disk against the room lists that the linter's configuration exports. One
 * test compares the names, so a new folder without a place in the import order fails. The other
 * takes a room's position in FLOORS as its height and searches the source text for static
 * component imports that reach upwards.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

const config = new URL('../oxlint.config.js', import.meta.url).href
const { FLOORS, GROUND, SERVICE } = (await import(/* @vite-ignore */ config)) as Record<string, string[][]>

const foldersOf = (path: string) =>
  readdirSync(path, { withFileTypes: true }).flatMap((entry) => (entry.isDirectory() ? entry.name : []))

test("the linter's import order lists every room of the client and the service", () => {
  expect(FLOORS!.flat().sort()).toEqual(foldersOf('src').sort())
  expect(GROUND!.flat().filter(Boolean).sort()).toEqual(foldersOf('src/lib').sort())
  expect(SERVICE!.flat().sort()).toEqual(
    foldersOf('service')
      .filter((name) => name !== 'data')
      .sort(),
  )
})

test('a room loads the components of rooms above it only on demand', () => {
  const floorOf = (room: string) => FLOORS!.findIndex((floor) => floor.includes(room))
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter((file) =>
    /(?<!\.test)\.(vue|ts)$/.test(file),
  )
  const early = files.flatMap((file) => {
    const own = floorOf(file.split('/')[0]!)
    const imports = readFileSync(join('src', file), 'utf8').matchAll(
      /^import \w.* from '@\/(\w+)\/.*\.vue'/gm,
    )
    // Only a greater index counts, so imports within one floor or downwards pass. Lazy `import()`
    // calls don't match the pattern.
    return [...imports].flatMap(([line, room]) => (floorOf(room!) > own ? `${file}: ${line}` : []))
  })
  expect(early).toEqual([])
})
