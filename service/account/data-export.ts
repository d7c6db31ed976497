import { setImmediate as yieldToOthers } from 'node:timers/promises'
import { promisify } from 'node:util'
import { crc32, deflateRaw } from 'node:zlib'
import { Zip, type ZipInputFile } from 'fflate'
import type { TrainSample } from '../../src/lib/api/records.ts'
import { METRICS, metricOf } from '../body/recovery.ts'
import { conversationsOf, recordOf } from '../coach/talk/conversations.ts'
import { prepareEarlierConversations } from '../coach/talk/earlier.ts'
import { files } from '../files.ts'
import { dayOf } from '../runs/activity.ts'
import { detailOf, diaryOf } from '../training/diary.ts'
import { strengthRecords } from '../strength/logs.ts'
import { feedbackByActivity } from '../training/feedback.ts'
import { notesOn } from '../training/notes.ts'
import { proofsOf } from '../training/proofs.ts'
import { worldPart, type World } from '../world.ts'
import { csvOf } from './table.ts'

/** A person's data, as one archive */

type File = [name: string, content: string | Uint8Array<ArrayBuffer>]

const ALL_DAYS = 'dateFrom=1970-01-01&dateTo=9999-12-31'

/** Requests whose answers are exported, by the names of their files */
const RECORDS = {
  设置: '/user/display-preferences',
  同意记录: '/user/consents',
  团队可见性: '/user/team-sharing',
  训练档案: '/ai/athlete-profile',
  训练与课表: `/schedule/query?${ALL_DAYS}`,
  训练计划: '/ai/plan-skeletons',
  伤病记录: '/injuries',
  每日感受: `/statistic/feedback/query?${ALL_DAYS}`,
  身体状况: '/status/me/body',
  跑鞋: '/shoes',
  'AI 记忆': '/ai/memory',
  教练笔记: '/ai/coach-notes',
}

/** More days than anybody has trained */
const MAX_DAYS = 36_500

const COLUMNS: [field: keyof TrainSample, name: string][] = [
  ['timestamp', '时间'],
  ['distance', '距离（米）'],
  ['heartRate', '心率'],
  ['cadence', '步频（单脚）'],
  ['enhancedSpeed', '速度（米/秒）'],
  ['elevationMeters', '海拔（米）'],
  ['positionLatitude', '纬度'],
  ['positionLongitude', '经度'],
  ['power', '功率（瓦）'],
]

/** `read` sends a request as this person. */
export async function* filesOf(
  world: World,
  userId: number,
  read: (path: string) => Promise<unknown>,
): AsyncGenerator<File, void> {
  /** The names of all pictures in the exported records */
  const pictures = new Set<string>()
  function asFile(name: string, record: unknown): File {
    const text = JSON.stringify(record, null, 1)
    for (const [, objectName] of text.matchAll(/"objectName": "([^"]+)"/g)) pictures.add(objectName!)
    return [`${name}.json`, text]
  }

  yield asFile('账号', await read(`/user/${userId}`))
  // oxlint-disable-next-line no-await-in-loop -- one after the other, as they are sent
  for (const [name, path] of Object.entries(RECORDS)) yield asFile(name, await read(path))
  const nights = METRICS.map((kind) => [kind.label, metricOf(world, userId, kind).nights ?? []])
  yield asFile('每晚恢复', Object.fromEntries(nights))
  yield asFile('力量训练', strengthRecords(world, userId, MAX_DAYS))
  await prepareEarlierConversations(world, userId)
  for (const conversation of conversationsOf(world, userId)) {
    yield asFile(`AI 对话/${conversation.id}`, recordOf(world, conversation))
  }
  const { activities } = diaryOf(world, userId)
  const idOf = ({ item }: (typeof activities)[number]) => item.trainResult.id
  const reports = activities.map((activity) => {
    const id = idOf(activity)
    return {
      id,
      feeling: feedbackByActivity(world).get(id),
      notes: notesOn(world, id),
      photos: proofsOf(world, id),
    }
  })
  yield asFile(
    '训练感受与笔记',
    reports.filter(({ feeling, notes, photos }) => feeling || notes.length || photos.length),
  )
  for (const objectName of pictures) {
    const { bytes, type } = files(world).get(objectName) ?? {}
    if (bytes) yield [`图片/${objectName}.${type!.replace('image/', '')}`, new Uint8Array(bytes)]
  }
  for (const activity of activities) {
    const samples = detailOf(activity).trainResult.data
    if (samples?.length) yield [`逐秒数据/${dayOf(activity)} ${idOf(activity)}.csv`, csvOf(COLUMNS, samples)]
  }
}

/** The people whose data is being packed at the moment */
export const runningDataExports = worldPart('data-export', () => new Set<number>())

const deflate = promisify<Uint8Array, { level: number }, Buffer<ArrayBuffer>>(deflateRaw)

interface Packed {
  entry: ZipInputFile
  content: Promise<Buffer<ArrayBuffer>>
}

/** `deflate` works in another thread, so the service can go on answering. */
function pack([filename, content]: File): Packed {
  const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
  // File names of DOS archives would be read in another character set, so the entry claims to be from Unix.
  const unix = { os: 3, attrs: 0o100644 << 16 }
  const entry = { ...unix, filename, size: bytes.length, crc: crc32(bytes), compression: 8 }
  return { entry, content: deflate(bytes, { level: 4 }) }
}

const PACKED_AT_ONCE = 3

/** Prepares the next file while others are being packed. */
async function* packedOf(files: AsyncGenerator<File, void>): AsyncGenerator<Packed, void> {
  const waiting: Packed[] = []
  for await (const file of files) {
    waiting.push(pack(file))
    if (waiting.length === PACKED_AT_ONCE) yield waiting.shift()!
    await yieldToOthers()
  }
  yield* waiting
}

/** Packs while sending, so that only a few files are in memory at once. */
export function zipStream(files: AsyncGenerator<File, void>, ended: () => void): ReadableStream<Uint8Array> {
  const packed = packedOf(files)
  let zip: Zip
  return new ReadableStream({
    start(controller) {
      zip = new Zip((error, piece, isLast) => {
        if (error) return controller.error(error)
        controller.enqueue(piece)
        if (isLast) controller.close()
      })
    },
    async pull() {
      try {
        const { value, done } = await packed.next()
        if (done) {
          ended()
          return zip.end()
        }
        zip.add(value.entry)
        value.entry.ondata!(null, new Uint8Array(await value.content), true)
      } catch (failure) {
        ended()
        throw failure
      }
    },
    cancel: ended,
  })
}
