import { ref } from 'vue'
import { saveFile, savePicture, type ExportResult } from '@/capture/hand-over'
import type { ProgressOptions } from '@/capture/page'
import { useExport } from '@/capture/useExport'
import { calendarExportsKey } from '@/lib/api/calendar-exports'
import { dataOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { resolveErrorText } from '@/lib/requests/errors'
import { withRequestId } from '@/lib/requests/request-id'
import { invalidate } from '@/lib/requests/read'
import { shareApi } from '@/lib/api/shares'
import type { OwnTeam } from '@/lib/api/team'
import { discussionApi } from '@/lib/api/team-discussion'
import { buildShareUrl } from '@/lib/host/links'
import { copyText, isInMiniProgram, isNativeApp } from '@/lib/host/native'
import { trackEvent } from '@/lib/telemetry'
import { toast } from '@/lib/toast'
import { messagesOf } from '../content/text'
import type { ExportedFile, FileFormat } from './files'

/** For whom the calendar is made */
type Audience = 'runner' | 'team' | 'anybody'
type MakeFile = (format: FileFormat, work: ProgressOptions, audience: Audience) => Promise<ExportedFile>

/** What is posted to a team */
interface Post {
  /** Null posts a picture of the page. */
  text: string | null
  title: string
  /** The choices for the picture: a retry with the same ones doesn't post it twice. */
  page: object
}

const track = (method: string, subjectId?: number) =>
  trackEvent('share_completed', { kind: 'calendar', method, subjectId })

const HOST = isInMiniProgram() ? 'mini-program' : isNativeApp() ? 'native' : 'download'

const SAVED_TEXTS: Partial<Record<NonNullable<ExportResult>, string>> = {
  album: '图片已保存到相册',
  download: '已下载',
  'mini-program': '已发送至小程序',
}

/** Shares and exports the calendar. `done` is called after it was saved or posted. */
export function useCalendarExport(make: MakeFile, done: () => void) {
  const { isRunning, progress, run, stop } = useExport()
  const problem = ref('')

  async function runExport<T>(work: (asked: ProgressOptions) => Promise<T>): Promise<T | null> {
    problem.value = ''
    try {
      return await run(work)
    } catch (failure) {
      console.error('The calendar can’t be exported', failure)
      problem.value = resolveErrorText(failure, '导出失败，请重试')
      return null
    } finally {
      void invalidate(...calendarExportsKey)
    }
  }

  async function save(format: FileFormat) {
    const exported = await runExport(async (work) => {
      const { file, name, saved } = await make(format, work, 'runner')
      return { saved, result: await (format === 'PNG' ? savePicture : saveFile)(file, name) }
    })
    if (!exported) return
    const { saved, result } = exported
    track(HOST, saved.id)
    if (!result || result === 'refused') return
    if (SAVED_TEXTS[result]) toast.success(SAVED_TEXTS[result])
    done()
  }

  /** `prepare` returns null if the runner decides against it. */
  async function post(team: OwnTeam, prepare: () => Promise<Post | null>) {
    const posted = await runExport(async (work) => {
      const content = await prepare()
      if (!content) return null
      const { text, title, page } = content
      const send = (body: string | null, attachmentIds?: number[], sendNext?: () => Promise<unknown>) => {
        work.signal?.throwIfAborted()
        return withRequestId([team.id, body, attachmentIds && page], async (clientRequestId) => {
          const message = { body, attachmentIds, clientRequestId }
          const sent = unwrapEnvelope(await discussionApi.createDiscussionMessage(team.id, message))
          // This message keeps its id until the next one has arrived, so that a retry doesn't post it again.
          await sendNext?.()
          return sent
        })
      }
      if (text !== null) {
        if (!text) throw new Error('该范围暂无内容')
        const sendAll = ([message, ...further]: readonly string[]): Promise<unknown> =>
          send(message!, undefined, further.length ? () => sendAll(further) : undefined)
        const messages = messagesOf(text)
        if (!messages) throw new Error('文字太长，发不出去。缩短范围，或换个版式发图片')
        await sendAll(messages)
        return { id: undefined }
      }
      const { file, name, saved } = await make('PNG', work, 'team')
      const picture = new File([file], name, { type: 'image/png' })
      const data = await dataOf(discussionApi.uploadDiscussionAttachment(team.id, picture))
      await send(title || null, [data.id])
      return saved
    })
    if (!posted) return
    track('team', posted.id)
    toast.success(`已发到「${team.name}」`)
    done()
  }

  const link = ref('')
  async function publish() {
    const address = runExport(async (work) => {
      const { saved } = await make('HTML', work, 'anybody')
      const data = await dataOf(shareApi.createOrRefresh('calendar', saved.id))
      if (!data?.shareToken) throw new Error('获取链接失败，请重试')
      track('copy-link', saved.id)
      return (link.value = buildShareUrl(data.shareToken))
    })
    await copyLink(address)
  }
  /** If the link can't be copied, it is still shown, and can be copied by hand. */
  const copyLink = (address: string | Promise<string | null> = link.value) =>
    copyText(address).then(
      (copied) => copied && toast.success('链接已复制'),
      () => {},
    )

  async function copy(text: string) {
    problem.value = ''
    try {
      await copyText(text)
    } catch {
      problem.value = '复制失败，请手动全选复制'
      return
    }
    track('copy-text')
    toast.success('文字已复制')
  }

  /** Called when the calendar changes: the link and the problem were about the old one. */
  function startAnew() {
    problem.value = link.value = ''
  }

  return { isRunning, progress, stop, startAnew, problem, save, post, publish, link, copyLink, copy }
}
