/*
 * Mounts each form against a started service and writes the same entry twice: first normally, then
 * after asking the service to cut one answer on the form's path. The stored records are read
 * through the API after each write, and the second reading must hold both entries with the first
 * one unchanged. Each row of `FORMS` supplies the steps that `write` runs in a fixed order: props,
 * mount, fill, send, wait. The variable `around` carries the id of a parent record from a row's
 * `props` to its `stored`.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, type Component } from 'vue'
import { toast as notices } from 'vue-sonner'
import { books } from '../../service/library/books.ts'
import type { SampleName } from '../../service/people.ts'
import { signPageInAs, signPageOut } from '../../tests/support/client.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'
import ProofUpload from '@/activity/overview/ProofUpload.vue'
import ManualEntry from '@/devices/import/manual/ManualEntry.vue'
import { useManualEntry } from '@/devices/import/manual/useManualEntry'
import SignupForm from '@/discussion/signups/SignupForm.vue'
import PlanEditDialog from '@/editing/plan-edit/PlanEditDialog.vue'
import { libraryUploadApi } from '@/lib/api/library-uploads'
import { routesApi } from '@/lib/api/routes'
import { scheduleApi } from '@/lib/api/schedule'
import { trainingSegmentApi } from '@/lib/api/segments'
import { teamApi } from '@/lib/api/team'
import { discussionApi } from '@/lib/api/team-discussion'
import { thoughtApi } from '@/lib/api/thoughts'
import { queryClient } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { shiftDateKey, todayKey } from '@/lib/time'
import { markToastHostReady } from '@/lib/toast'
import LibraryUploadForm from '@/library/own/LibraryUploadForm.vue'
import OneThought from '@/library/thoughts/OneThought.vue'
import ShareSheet from '@/library/thoughts/sharing/ShareSheet.vue'
import ImportCourse from '@/segments/places/ImportCourse.vue'
import NewZone from '@/segments/privacy/NewZone.vue'
import TeamComments from '@/segments/segment/TeamComments.vue'
import CreateTeam from '@/teams/directory/CreateTeam.vue'
import EditPhotos from '@/teams/profile/EditPhotos.vue'
import { provideTeam } from '@/teams/useTeam'

/** A request arrives, but its answer is lost: the form still finishes, and a similar record from before stays. */

// ---- Using the forms ----

const all = <Kind extends Element>(selector: string) => [...document.querySelectorAll<Kind>(selector)]
/**
 * An `aria-label` wins over a `<label>`, whose trimmed text must match exactly and whose `for`
 * must name the input. If neither exists, reading `htmlFor` throws, so a misspelt label fails the
 * case here.
 */
function fieldOf(label: string) {
  const named = all<HTMLLabelElement>('label').find(({ textContent }) => textContent.trim() === label)
  const field = document.querySelector<HTMLInputElement>(`[aria-label="${label}"]`)
  return field ?? (document.getElementById(named!.htmlFor) as HTMLInputElement)
}
/**
 * Setting `value` from a script fires no event, so `input` is dispatched by hand for listeners
 * such as those of `v-model`.
 */
function type(label: string, text: string) {
  const field = fieldOf(label)
  field.value = text
  field.dispatchEvent(new Event('input'))
}
/**
 * The `files` property of an input takes only a `FileList`, so a property of the element itself
 * hides it. Being configurable, it can be defined again if the same picker is used twice.
 */
function choose(file: File) {
  const picker = document.querySelector('input[type=file]')!
  Object.defineProperty(picker, 'files', { value: [file], configurable: true })
  picker.dispatchEvent(new Event('change'))
}
/**
 * The trimmed text or the `aria-label` must equal `text` as a whole, because `includes` searches
 * the array and not the strings. The first match in the document is clicked.
 */
const press = (text: string) =>
  all<HTMLElement>('button, label')
    .find((one) => [one.textContent.trim(), one.getAttribute('aria-label')].includes(text))!
    .click()
/**
 * Dispatching the event directly skips the browser's own check of required fields. It has to be
 * cancelable for a handler's `preventDefault` to have an effect.
 */
const submit = () => document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))

// ---- The forms ----

interface FormCase {
  what: string
  /**
   * Without it, the case runs as `runner`.
   */
  person?: SampleName
  /** The path of the request whose answer is lost */
  path: string
  form: Component
  /**
   * Called before each mount, so twice in a case. A row that creates a record here has to find it
   * again the second time.
   */
  props?: () => Record<string, unknown> | Promise<Record<string, unknown>>
  /** What the form shows once it can be filled */
  ready?: string
  fill: () => unknown
  /**
   * By default the first form in the document is submitted. Rows that send by a button or by
   * picking a file replace this.
   */
  send?: () => unknown
  /** The matching records at the service, in any order */
  stored: () => Promise<{ id: number }[]>
  /** For forms that stay open and report nothing: whether the form is ready for the next entry */
  isDone?: () => boolean
}

const tomorrow = shiftDateKey(todayKey(), 1)
/**
 * By default the range is the single day that both plan forms get as their `defaultDate`.
 */
const training = async (dateFrom = tomorrow, dateTo = tomorrow) =>
  (await scheduleApi.querySchedule({ dateFrom, dateTo, userId: runnerId.value! })).data
const anyRun = async () => (await training('2000-01-01', '2100-01-01')).trainResults[0]!.trainResult.id
/**
 * Id of the thought, run or segment under which the current case writes. `props` sets it before
 * `stored` reads it, which relies on the cases running one after another.
 */
let around = 0

const BOOK = { source: 'LIBRARY', anchor: 'BOOK', title: books[0]!.title } as const
const thoughts = async () => (await thoughtApi.feed()).data!.items.filter(({ mine }) => mine)
const sayIt = (body: string) =>
  thoughtApi.create({
    ...BOOK,
    chapter: null,
    part: null,
    quote: null,
    topicKey: null,
    body,
    teamIds: [501],
    friendIds: [],
  })

/** In the app, the panel around `ManualEntry` provides the form's state. */
const Manual = defineComponent(() => {
  const entry = useManualEntry(() => {})
  // Distance and duration are set here, 6000 m in 1800 s or 5:00 per kilometre, which leaves only
  // the title to `fill`.
  Object.assign(entry.form, { metres: 6000, seconds: 1800 })
  return () => h('form', { onSubmit: entry.create }, [h(ManualEntry, { entry })])
})
/**
 * The wrapper calls `provideTeam` in its own setup, so that `EditPhotos` is rendered below it, as
 * the owner of team 501.
 */
const Photos = defineComponent(() => {
  provideTeam(() => ({ id: 501, name: '江湾跑团', privilege: 'OWNER' }))
  return () => h(EditPhotos)
})

const zones = async () => (await trainingSegmentApi.privacyZones()).data
const courses = async () => (await routesApi.raceCourses()).data
const proofs = async () => (await scheduleApi.listTrainProofs(around)).data

const BOOK_FILE = new File(['# 一\n慢慢跑'], '笔记.md')
const PICTURE = new File(['a picture'], 'run.png', { type: 'image/png' })
/**
 * Neighbouring points lie 0.0009° of latitude apart, about 100 m, so the 60 points make a course
 * of about 5.9 km.
 */
const GPX = Array.from({ length: 60 }, (_, at) => `<trkpt lat="${30.8 + at * 0.0009}" lon="117.4"/>`)
const COURSE = new File([`<gpx><trk><trkseg>${GPX.join('')}</trkseg></trk></gpx>`], 'course.gpx')

const FORMS: FormCase[] = [
  {
    what: 'a session for the team',
    person: 'captain',
    path: '/team/schedule/trainset',
    form: PlanEditDialog,
    props: () => ({ teamId: 501, defaultDate: tomorrow, open: true }),
    ready: '30 分',
    fill() {
      press('30 分')
      type('名称', '换门慢跑')
      type('自定义地点', '南门')
    },
    // Filtering by the typed name keeps other sessions of that day out of the count.
    stored: async () =>
      (await training()).teamTrainSets.filter(({ details }) => details?.name === '换门慢跑'),
  },
  {
    what: 'a session for oneself',
    path: '/schedule/trainset',
    form: PlanEditDialog,
    // Without `teamId` the same dialog posts to another path, and the session is found among
    // `soloTrainSets`.
    props: () => ({ defaultDate: tomorrow, open: true }),
    ready: '30 分',
    fill() {
      press('30 分')
      type('名称', '河边慢跑')
    },
    stored: async () =>
      (await training()).soloTrainSets.filter(({ details }) => details?.name === '河边慢跑'),
  },
  {
    what: 'a thought for everybody',
    path: '/library/thoughts',
    form: ShareSheet,
    props: () => ({ target: { ...BOOK, surface: 'reader' }, open: true }),
    ready: '江湾跑团',
    fill() {
      type('说两句', '第三章救了我')
      press('全站公开')
    },
    send: () => press('发出去'),
    stored: async () => (await thoughts()).filter(({ body }) => body === '第三章救了我'),
  },
  {
    what: 'a comment on a thought',
    path: '/library/thoughts/*/comments',
    form: OneThought,
    // The first write creates the thought through the API, and the second finds it by its text.
    // Both comments thus land under one id, where `stored` counts them together.
    async props() {
      const said = (await thoughts()).find(({ body }) => body === '谁也读过？')
      around = (said ?? (await sayIt('谁也读过？')).data!).id
      return { thoughtId: around, openedFrom: 'feed', open: true }
    },
    ready: '谁也读过？',
    fill: () => type('写评论', '我读过'),
    stored: async () => (await thoughtApi.detail(around)).data!.comments,
    // This cannot hold too early, because `fill` has just left text in the field.
    isDone: () => fieldOf('写评论').value === '',
  },
  {
    what: 'an uploaded book',
    path: '/library/uploads',
    form: LibraryUploadForm,
    ready: '分享给「江湾跑团」',
    fill() {
      choose(BOOK_FILE)
      press('分享给「江湾跑团」')
    },
    // Meanwhile the service goes on reading the book, which changes the rest of its record.
    stored: async () =>
      (await libraryUploadApi.list()).data!.mine.flatMap(({ id, fileName }) =>
        fileName === BOOK_FILE.name ? { id, fileName } : [],
      ),
  },
  {
    what: 'a privacy zone',
    path: '/segments/privacy-zones',
    form: NewZone,
    props: async () => ({ zones: await zones() }),
    ready: '出发',
    fill: () => press('300 米'),
    stored: zones,
  },
  {
    what: 'a run that is typed in',
    path: '/statistic/train/manual',
    form: Manual,
    fill: () => type('标题', '跑步机'),
    // The wide range means that the case need not know on which day the form puts the run.
    stored: async () =>
      (await training('2000-01-01', '2100-01-01')).trainResults
        .map(({ trainResult }) => trainResult)
        .filter(({ name }) => name === '跑步机'),
  },
  {
    what: 'a new team',
    path: '/team',
    form: CreateTeam,
    props: () => ({ short: true }),
    fill() {
      type('团队名称*', '晨光跑')
      type('联系方式*', '138')
    },
    stored: async () =>
      (await teamApi.getUserTeams(runnerId.value!)).data.filter(({ name }) => name === '晨光跑'),
  },
  {
    what: 'a photo of a run',
    path: '/statistic/train/*/proofs',
    form: ProofUpload,
    async props() {
      // This has to be set before `proofs()` is called, which reads it.
      around = await anyRun()
      return { trainId: around, proofs: await proofs() }
    },
    async fill() {
      choose(PICTURE)
      // The page must name the picked file before `fill` ends, because `write` submits soon
      // afterwards.
      await expect.poll(() => document.body.textContent).toContain('run.png')
      type('描述', '终点')
    },
    stored: proofs,
  },
  {
    what: 'a photo of the team',
    person: 'captain',
    path: '/team/photo',
    form: Photos,
    ready: '添加新照片',
    fill: () => type('新照片的描述', '南门'),
    // Picking the file is what sends this form, so the description has to be typed before, in
    // `fill`.
    send: () => choose(PICTURE),
    stored: async () =>
      (await teamApi.getTeamPhotos(501)).data.filter(({ description }) => description === '南门'),
  },
  {
    what: 'a sign-up',
    path: '/team/501/discussion/messages',
    form: SignupForm,
    props: () => ({ teamId: 501 }),
    fill() {
      type('标题', '新桥来回')
      type('地点', '南门')
    },
    stored: async () =>
      (await discussionApi.getDiscussionMessages(501)).data.items.filter(
        ({ signup, deletedAt }) => signup?.title === '新桥来回' && !deletedAt,
      ),
  },
  {
    what: 'the course of a race',
    person: 'veteran',
    path: '/routes/race-courses',
    form: ImportCourse,
    props: async () => ({ courses: await courses() }),
    fill: () => type('赛事名称', '环湖'),
    send: () => choose(COURSE),
    stored: courses,
  },
  {
    what: 'a comment on a segment',
    path: '/segments/*/comments',
    form: TeamComments,
    async props() {
      around = (await trainingSegmentApi.list()).data[0]!.id
      return { segmentId: around, teamId: 501 }
    },
    fill: () => type('写留言', '下坡收着点'),
    stored: async () => (await trainingSegmentApi.comments(around, 501)).data.filter(({ mine }) => mine),
    isDone: () => fieldOf('写留言').value === '',
  },
]

// No case mounts a host for toasts, so it is declared ready by hand; the spies below watch
// `vue-sonner` itself.
markToastHostReady()

test.each(FORMS)(
  '$what: if the answer is lost, the form still finishes, and a similar record from before stays',
  async (one) => {
    const { person = 'runner', path, form, props, ready = '', fill, send = submit, stored, isDone } = one
    const service = await startService()
    await signPageInAs(person)
    const said = vi.spyOn(notices, 'success')
    const alarms = [vi.spyOn(notices, 'error'), vi.spyOn(notices, 'warning')]

    /** Opens the form, fills it, sends it, and waits until it is done. */
    async function write() {
      // Drops the notice of the first write, which would otherwise make `isTold` true before the
      // second write is done.
      said.mockClear()
      const page = mount(form, { props: await props?.(), attachTo: document.body })
      await expect.poll(() => document.body.textContent).toContain(ready)
      // Filling starts only when no query is running, so that loaded data no longer changes the
      // form under the test.
      await expect.poll(() => queryClient.isFetching()).toBe(0)
      await fill()
      await nextTick()
      send()
      // Forms report success by a notice or by an event, and either one counts.
      const isTold = () =>
        said.mock.calls.length > 0 ||
        ['created', 'uploaded', 'sent', 'imported', 'update:open'].some((event) => event in page.emitted())
      await expect.poll(isDone ?? isTold).toBe(true)
      // Checked before unmounting, which would take the form's alerts out of the document.
      expect(all('[role=alert]')).toEqual([])
      page.unmount()
    }

    // This write leaves the similar record from before. A form that looks up whether its lost
    // entry arrived could mistake that record for the new one.
    await write()
    const before = await stored()
    expect(before).toHaveLength(1)
    // Asked for only now, so that the first write gets its answer. With `times: 1` a single answer
    // is cut.
    await clientFor(service, person)('POST', '/sample/cut', { path, method: 'POST', times: 1 })
    await write()
    const after = await stored()
    // One record would mean that the second entry was not stored or replaced the first; three
    // would mean that it was stored twice.
    expect(after).toHaveLength(2)
    expect(after).toContainEqual(before[0])
    // Unlike `said`, these spies are not cleared in `write`, so an error or warning during either
    // write fails the case.
    expect(alarms.flatMap(({ mock }) => mock.calls)).toEqual([])
    await signPageOut()
  },
)
