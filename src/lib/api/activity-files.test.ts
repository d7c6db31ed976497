/*
 * Runs `submitTrainImportJobs` against a watched upload request. Each request first adds its file
 * names to `jobs` and then gets whatever `answer` returns, so a test can let the reply depend on
 * how many jobs have been sent. `submit` collects what the callbacks report and hands back the
 * unfinished promise as `done`, which lets a test act while the sending is still waiting.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { watchRequests } from '../../../tests/support/requests.ts'
import { startService } from '../../../tests/support/service.ts'
import { beginSessionTransition } from '../session'
import { submitTrainImportJobs } from './activity-files'

/** The names of the files in each job that was sent */
let jobs: string[][] = []
let answer: () => object

beforeEach(async () => {
  await startService()
  jobs = []
  answer = () => ({ code: 200, data: { jobId: `job-${jobs.length}` } })
  watchRequests((_, { body }) => {
    jobs.push((body as FormData).getAll('files').map((file) => (file as File).name))
    return Response.json(answer())
  })
})

const fileOf = (index: number, bytes = 10) => ({
  file: new File([new Uint8Array(bytes)], `${index}.fit`),
  notes: {},
})
const filesOf = (count: number, bytes?: number) =>
  Array.from({ length: count }, (_, index) => fileOf(index, bytes))

function submit(files: ReturnType<typeof filesOf>) {
  const accepted: number[] = []
  const refused: string[] = []
  const queueWait = vi.fn()
  const done = submitTrainImportJobs(
    files,
    { userId: 1 },
    {
      accepted: (_, items) => accepted.push(items.length),
      refused: ({ file }, code) => refused.push(`${file.name} ${code}`),
      queueWait,
    },
  )
  return { accepted, refused, queueWait, done }
}

test('a job has at most 8 files and 24 MiB; a larger file is refused without stopping the others', async () => {
  // Without it, these files full of zeros would be packed to almost nothing and never reach the 24
  // MiB limit.
  vi.stubGlobal('CompressionStream', undefined)
  const many = submit(filesOf(20))
  await many.done
  expect(many.accepted).toEqual([8, 8, 4])
  const large = submit([...filesOf(3, 10 * 2 ** 20), fileOf(9, 25 * 2 ** 20), fileOf(10)])
  await large.done
  // Two files of 10 MiB fit, but a third would make 30 MiB, so the first job leaves with two. The
  // 25 MiB file is refused, and the third file shares the last job with the tiny one.
  expect(large.accepted).toEqual([2, 2])
  expect(large.refused).toEqual(['9.fit file-too-large'])
})

test('if the service’s queue is full, files are sent again later, unless the session has ended', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] })
  // The request is counted before it is answered, so 1 means the first attempt.
  answer = () =>
    jobs.length === 1 ? { code: 400, msg: 'train-import-queue-full' } : { code: 200, data: { jobId: 'x' } }
  const patient = submit(filesOf(1))
  await expect.poll(() => patient.queueWait).toHaveBeenCalledWith(true)
  await vi.advanceTimersByTimeAsync(10_000)
  await patient.done
  expect(patient.accepted).toEqual([1])
  expect(patient.queueWait).toHaveBeenLastCalledWith(false)

  answer = () => ({ code: 400, msg: 'train-import-queue-full' })
  const left = submit(filesOf(1))
  // Caught at once, because the promise rejects while the timers are being advanced, before
  // anything awaits it.
  const end = left.done.catch((error: Error) => error.message)
  await expect.poll(() => left.queueWait).toHaveBeenCalledWith(true)
  const sent = jobs.length
  beginSessionTransition()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await end).toBe('session-changed')
  expect(jobs).toHaveLength(sent)
  vi.useRealTimers()
})
