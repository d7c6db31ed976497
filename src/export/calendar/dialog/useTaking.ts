/*
 * Hands a calendar over as a saved file, a team message, a public link or copied text. Whatever
 * has to be made or sent runs through `take`, which turns a failure into `problem` and a null
 * result, so the callers just stop on null. `save` and `post` call `done` after success, but
 * `publish` doesn't, and its address stays in `link`. `startAnew` clears both texts once they no
 * longer fit what is chosen.
 */
import { ref } from 'vue'
import { saveFile, savePicture, type HandedOver } from '@/capture/hand-over'
import type { LongWork } from '@/capture/page'
import { useExport } from '@/capture/useExport'
import { calendarExportsKey } from '@/lib/api/calendar-exports'
import { unwrapEnvelope } from '@/lib/requests/envelope'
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
import type { FileFormat, TakenFile } from './files'

type MakeFile = (format: FileFormat, work: LongWork, isPublic?: boolean) => Promise<TakenFile>

const tell = (method: string, subjectId?: number) =>
  trackEvent('share_completed', { kind: 'calendar', method, subjectId })

/**
 * Settled once, when the module loads. The mini program is asked about first and wins if both
 * checks hold.
 */
const HOST = isInMiniProgram() ? 'mini-program' : isNativeApp() ? 'native' : 'download'

/**
 * A way that isn't listed still counts as success, only without a message.
 */
const ARRIVALS: Partial<Record<NonNullable<HandedOver>, string>> = {
  album: '图片已保存到相册',
  download: '已下载',
  'mini-program': '已发送至小程序',
}

/** Every way out of the app, one at a time. `done` is told when one has come to its end. */
export function useTaking(make: MakeFile, done: () => void) {
  const { isRunning, progress, run, stop } = useExport()
  const problem = ref('')

  // Null is kept for failure, so `work` has to return something else when it succeeds.
  async function take<T>(work: (asked: LongWork) => Promise<T>): Promise<T | null> {
    problem.value = ''
    try {
      return await run(work)
    } catch (failure) {
      console.error('The calendar cannot be taken along', failure)
      problem.value = resolveErrorText(failure, '导出失败，请重试')
      return null
    } finally {
      // Runs after failures too, since an export may have been saved before a later step failed.
      // Nobody waits for it.
      void invalidate(...calendarExportsKey)
    }
  }

  async function save(format: FileFormat) {
    const taken = await take(async (work) => {
      const { file, name, saved } = await make(format, work)
      return { saved, way: await (format === 'PNG' ? savePicture : saveFile)(file, name) }
    })
    if (!taken) return
    const { saved, way } = taken
    tell(HOST, saved.id)
    // Nothing was handed over, so `done` isn't called and the runner can choose again.
    if (!way || way === 'refused') return
    if (ARRIVALS[way]) toast.success(ARRIVALS[way])
    done()
  }

  /** The text, or a picture of the page, which is known by what was chosen for it */
  async function post(team: OwnTeam, text: string | null, title: string, page: object) {
    // The key names a message by team, body and, for a picture, the choices behind it. Attachment
    // ids can't serve there: they come from a new upload on each attempt, so a repeated post would
    // look like another message.
    const send = (body: string | null, attachmentIds?: number[]) =>
      withRequestId([team.id, body, attachmentIds && page], async (clientRequestId) =>
        unwrapEnvelope(
          await discussionApi.createDiscussionMessage(team.id, { body, attachmentIds, clientRequestId }),
        ),
      )
    const posted = await take(async (work) => {
      // Null asks for a picture, while an empty text is an error. It is thrown inside `take` so
      // that it ends like any other failure.
      if (text !== null) {
        if (!text) throw new Error('该范围暂无内容')
        await send(text)
        // A text has no saved export, but null would be read as a failure below.
        return { id: undefined }
      }
      const { file, name, saved } = await make('PNG', work)
      const picture = new File([file], name, { type: 'image/png' })
      const { data } = unwrapEnvelope(await discussionApi.uploadDiscussionAttachment(team.id, picture))
      // The picture must be uploaded first, as the message refers to it by id. An empty title is
      // sent as no body.
      await send(title || null, [data.id])
      return saved
    })
    if (!posted) return
    tell('team', posted.id)
    toast.success(`已发到「${team.name}」`)
    done()
  }

  const link = ref('')
  async function publish() {
    // Deliberately not awaited. Browsers may refuse the clipboard when too much time has passed
    // since the click, so `copyText` gets the promise straight away and the address follows.
    const address = take(async (work) => {
      const { saved } = await make('HTML', work, true)
      const { data } = unwrapEnvelope(await shareApi.createOrRefresh('calendar', saved.id))
      if (!data?.shareToken) throw new Error('获取链接失败，请重试')
      tell('copy-link', saved.id)
      // Set before any copying ends, so the link is on the page even if the clipboard refuses it.
      return (link.value = buildShareUrl(data.shareToken))
    })
    await copyLink(address)
  }
  /** Where it can't be copied, it stands there to be copied by hand. */
  const copyLink = (address: string | Promise<string | null> = link.value) =>
    copyText(address).then(
      (copied) => copied && toast.success('链接已复制'),
      () => {},
    )

  // Nothing is made or saved here, so it goes without `take` and has to clear and set `problem`
  // itself.
  async function copy(text: string) {
    problem.value = ''
    try {
      await copyText(text)
    } catch {
      problem.value = '复制失败，请手动全选复制'
      return
    }
    tell('copy-text')
    toast.success('文字已复制')
  }

  /** What is taken along is no longer what it was. */
  function startAnew() {
    problem.value = link.value = ''
  }

  return { isRunning, progress, stop, startAnew, problem, save, post, publish, link, copyLink, copy }
}
