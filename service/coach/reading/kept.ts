import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { deserialize, serialize } from 'node:v8'

/** Keeps beside the packages what takes long to work out, so that only the first process after a change waits for it. */

const PACKAGES = join(process.cwd(), 'node_modules')
const FOLDER = join(PACKAGES, '.cache/coach')
const A_DAY = 86_400_000
/** Whoever works on it says so more often than this. */
const SILENT = 5000

const ageOf = (file: string) => Date.now() - statSync(file).mtimeMs

function dropOldBut(latest: string) {
  for (const name of readdirSync(FOLDER)) {
    const file = join(FOLDER, name)
    if (file !== latest && ageOf(file) > A_DAY) rmSync(file, { force: true })
  }
}

/** Unreadable, gone or locked away: then it is worked out anew. */
function attempt<T>(what: () => T): T | null {
  try {
    return what()
  } catch {
    return null
  }
}

function put(file: string, content: string | Buffer) {
  if (existsSync(PACKAGES)) mkdirSync(FOLDER, { recursive: true })
  writeFileSync(file, content)
}

export interface Kept<T> {
  read: () => T | null
  write: (value: T) => void
  /** Whether another process is at it */
  isUnderWay: () => boolean
  /** That this one is */
  sayUnderWay: () => void
}

/** @param basis all that the value comes from */
export function kept<T>(basis: string): Kept<T> {
  const file = join(FOLDER, createHash('sha1').update(basis).digest('hex'))
  const sign = `${file}.under-way`
  const own = `${file}.${process.pid}`
  return {
    read: () => attempt(() => deserialize(readFileSync(file)) as T),
    write(value) {
      attempt(() => {
        put(own, serialize(value))
        renameSync(own, file)
        rmSync(sign, { force: true })
        dropOldBut(file)
      })
    },
    isUnderWay: () => attempt(() => ageOf(sign) < SILENT) ?? false,
    sayUnderWay: () => void attempt(() => put(sign, '')),
  }
}
