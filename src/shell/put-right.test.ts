/*
 * Runs a table of forms against a started service, drops the answer to the first sending, changes
 * the input and sends again. Each row brings its form, the request path, both fillings and a
 * reader for what the service holds; the single test body at the end drives them all in the same
 * order. The service must end up with one entry that carries the corrected value. The helpers
 * search the whole document, so forms are mounted into the body, one at a time.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, type Component } from 'vue'
import { toast as notices } from 'vue-sonner'
import { books } from '../../service/library/books.ts'
import type { SampleName } from '../../service/people.ts'
import { signInPage, signOutPage } from '../../tests/support/client.ts'
import { callsOf } from '../../tests/support/people.ts'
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
import EditPhotos from '@/teams/place/EditPhotos.vue'
import { provideTeam } from '@/teams/useTeam'

/** The request arrives, its answer doesn't, and the runner puts something right before pressing again. */

// ---- By hand ----

const all = <Kind extends Element>(selector: string) => [...document.querySelectorAll<Kind>(selector)]
/**
 * An `aria-label` wins over a `<label>` with the same text. Label text must match exactly once
 * trimmed, so a required field needs its asterisk, as in 团队名称*. It throws if neither is found.
 */
function fieldOf(label: string) {
  const named = all<HTMLLabelElement>('label').find(({ textContent }) => textContent.trim() === label)
  const field = document.querySelector<HTMLInputElement>(`[aria-label="${label}"]`)
  return field ?? (document.getElementById(named!.htmlFor) as HTMLInputElement)
}
/**
 * Setting `value` from a script fires no event, so the input event is sent by hand for Vue to
 * notice the text. It doesn't bubble, so only listeners on the field itself hear it.
 */
function type(label: string, text: string) {
  const field = fieldOf(label)
  field.value = text
  field.dispatchEvent(new Event('input'))
}
function choose(file: File) {
  const picker = document.querySelector('input[type=file]')!
  // `files` accepts only a FileList, so an own property hides the built-in one. It must be
  // configurable, because some rows choose a file twice on the same input, and redefining it would
  // throw otherwise.
  Object.defineProperty(picker, 'files', { value: [file], configurable: true })
  picker.dispatchEvent(new Event('change'))
}
/**
 * Labels are searched too, because a click on a label reaches its checkbox or radio button. The
 * first exact match in document order is clicked.
 */
const press = (text: string) =>
  all<HTMLElement>('button, label')
    .find((one) => [one.textContent.trim(), one.getAttribute('aria-label')].includes(text))!
    .click()
/**
 * A dispatched event skips the browser's own check of required fields. It is cancelable so that
 * `preventDefault` in a handler takes effect.
 */
const submit = () => document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))

// ---- The forms ----

interface FormCase {
  what: string
  person?: SampleName
  /** What is sent there arrives, and its answer doesn't. */
  path: string
  form: Component
  /**
   * A function, because it runs after sign-in and may first create or look up data through the
   * API.
   */
  props?: () => Record<string, unknown> | Promise<Record<string, unknown>>
  /** What the form shows once it can be filled */
  ready?: string
  first: () => unknown
  /**
   * Changes part of what `first` filled in and leaves the rest as it was.
   */
  correct: () => unknown
  /**
   * Submits the first form on the page unless given. It is called twice, so it must be repeatable.
   */
  send?: () => unknown
  /** What the service holds of it, in a word each */
  stored: () => Promise<unknown[]>
  /**
   * The only item that `stored` may return after the second sending
   */
  becomes: string
}

const tomorrow = shiftDateKey(todayKey(), 1)
/**
 * Needs a signed-in runner. Without arguments it covers just tomorrow, the day on which the
 * session forms open.
 */
const training = async (dateFrom = tomorrow, dateTo = tomorrow) =>
  (await scheduleApi.querySchedule({ dateFrom, dateTo, userId: runnerId.value! })).data
const anyRun = async () => (await training('2000-01-01', '2100-01-01')).trainResults[0]!.trainResult.id
/**
 * The id of the thought, run or segment that a row is about. `props` sets it before `stored` reads
 * it, since `stored` gets no arguments.
 */
let around = 0

const BOOK = { source: 'LIBRARY', anchor: 'BOOK', title: books[0]!.title } as const
const thoughts = async () => (await thoughtApi.feed()).data!.items.filter(({ mine }) => mine)
/**
 * Runs from `props`, before the cut is ordered, so its own answer isn't the one that gets lost.
 */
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

/** Its place in the page brings along what is written there. */
const Manual = defineComponent(() => {
  // `ManualEntry` gets its state as a prop, so this wrapper owns the entry and supplies the form
  // and a button that changes the duration from 1800 to 2100 seconds.
  const entry = useManualEntry(() => {})
  Object.assign(entry.form, { metres: 6000, seconds: 1800 })
  return () =>
    h('form', { onSubmit: entry.create }, [
      h(ManualEntry, { entry }),
      h('button', { type: 'button', onClick: () => (entry.form.seconds = 2100) }, '35 分'),
    ])
})
/**
 * Provided values only reach descendants, so a parent has to provide the team to `EditPhotos`.
 */
const Photos = defineComponent(() => {
  provideTeam(() => ({ id: 501, name: '江湾跑团', privilege: 'OWNER' }))
  return () => h(EditPhotos)
})

const PICTURE = new File(['a picture'], 'run.png', { type: 'image/png' })
/**
 * Points 0.0009° of latitude apart are about 100 m from each other, so 60 of them make a straight
 * course of about 5.9 km.
 */
const GPX = Array.from({ length: 60 }, (_, at) => `<trkpt lat="${30.8 + at * 0.0009}" lon="117.4"/>`)
const COURSE = new File([`<gpx><trk><trkseg>${GPX.join('')}</trkseg></trk></gpx>`], 'course.gpx')

/**
 * In each row, `stored` must give an empty list before anything is sent. Where sample data could
 * get in the way, it filters by what the row itself typed or by authorship.
 */
const FORMS: FormCase[] = [
  {
    what: 'a session of the team',
    person: 'captain',
    path: '/team/schedule/trainset',
    form: PlanEditDialog,
    props: () => ({ teamId: 501, defaultDate: tomorrow, open: true }),
    ready: '30 分',
    first() {
      press('30 分')
      type('名称', '换门慢跑')
      type('自定义地点', '南门')
    },
    correct: () => type('自定义地点', '北门'),
    // Finds the session by the name, which stays, and returns the place, which changes. A second
    // session would show up as a second place.
    stored: async () =>
      (await training()).teamTrainSets.flatMap(({ details }) =>
        details?.name === '换门慢跑' ? details.location : [],
      ),
    becomes: '北门',
  },
  {
    what: 'one’s own session',
    path: '/schedule/trainset',
    form: PlanEditDialog,
    props: () => ({ defaultDate: tomorrow, open: true }),
    ready: '30 分',
    first() {
      press('30 分')
      type('名称', '河边慢跑')
    },
    correct: () => type('名称', '河边轻松跑'),
    // Here the name itself is corrected, so both names are matched by their common beginning. A
    // leftover 河边慢跑 would be found too.
    stored: async () =>
      (await training()).soloTrainSets.flatMap(({ details }) =>
        details?.name?.startsWith('河边') ? details.name : [],
      ),
    becomes: '河边轻松跑',
  },
  {
    what: 'a thought for everybody',
    path: '/library/thoughts',
    form: ShareSheet,
    props: () => ({ target: { ...BOOK, surface: 'reader' }, open: true }),
    ready: '江湾跑团',
    first() {
      type('说两句', '第三章救了我')
      press('全站公开')
    },
    async correct() {
      // The second press takes back the choice made in `first`; only then is the team chosen.
      press('全站公开')
      press('江湾跑团')
    },
    send: () => press('发出去'),
    // The audiences are read from each thought's details and joined into one word, so a thought
    // that kept both audiences would differ from the expected single name.
    async stored() {
      const mine = (await thoughts()).filter(({ body }) => body === '第三章救了我')
      const whole = await Promise.all(mine.map(({ id }) => thoughtApi.detail(id)))
      return whole.map(({ data }) => data!.audiences!.map(({ name }) => name).join())
    },
    becomes: '江湾跑团',
  },
  {
    what: 'a comment',
    path: '/library/thoughts/*/comments',
    form: OneThought,
    async props() {
      around = (await sayIt('谁也读过？')).data!.id
      return { thoughtId: around, openedFrom: 'feed', open: true }
    },
    ready: '谁也读过？',
    first: () => type('写评论', '我读过'),
    correct: () => type('写评论', '我读过两遍'),
    stored: async () => (await thoughtApi.detail(around)).data!.comments.map(({ body }) => body),
    becomes: '我读过两遍',
  },
  {
    what: 'an own book',
    path: '/library/uploads',
    form: LibraryUploadForm,
    ready: '分享给「江湾跑团」',
    first() {
      choose(new File(['# 一\n慢慢跑'], '笔记.md'))
      press('分享给「江湾跑团」')
    },
    correct: () => press('分享给「江湾跑团」'),
    // A book shared with no team still gives one item, while a missing book gives none, so the
    // count stays right after the share is withdrawn.
    stored: async () =>
      (await libraryUploadApi.list()).data!.mine!.flatMap(({ fileName, teams }) =>
        fileName === '笔记.md' ? teams.map(({ name }) => name).join() : [],
      ),
    becomes: '',
  },
  {
    what: 'a private place',
    path: '/segments/privacy-zones',
    form: NewZone,
    props: () => ({ zones: [] }),
    ready: '出发',
    first: () => press('300 米'),
    correct: () => press('1 公里'),
    stored: async () =>
      (await trainingSegmentApi.privacyZones()).data.map(({ radiusMeters }) => `${radiusMeters}`),
    becomes: '1000',
  },
  {
    what: 'a run by hand',
    path: '/statistic/train/manual',
    form: Manual,
    first: () => type('标题', '跑步机'),
    correct: () => press('35 分'),
    // The form's date isn't set here, so the range is wide and the run is found by its title.
    stored: async () =>
      (await training('2000-01-01', '2100-01-01')).trainResults.flatMap(({ trainResult }) =>
        trainResult.name === '跑步机' ? `${trainResult.manualDurationSeconds}` : [],
      ),
    becomes: '2100',
  },
  {
    what: 'a new team',
    path: '/team',
    form: CreateTeam,
    props: () => ({ short: true }),
    first() {
      type('团队名称*', '晨光跑')
      type('联系方式*', '138')
    },
    correct: () => type('联系方式*', '139'),
    // The list only serves to find the teams by name; the contact comes from each team's own
    // record.
    async stored() {
      const teams = (await teamApi.getUserTeams(runnerId.value!)).data.filter(({ name }) => name === '晨光跑')
      return Promise.all(teams.map(async ({ id }) => (await teamApi.getTeam(id)).data.contact))
    },
    becomes: '139',
  },
  {
    what: 'a photo at a run',
    path: '/statistic/train/*/proofs',
    form: ProofUpload,
    props: async () => ({ trainId: (around = await anyRun()), proofs: [] }),
    async first() {
      choose(PICTURE)
      // The file is taken in asynchronously, so the description waits until the file's name is on
      // the page.
      await expect.poll(() => document.body.textContent).toContain('run.png')
      type('描述', '终点')
    },
    correct: () => type('描述', '起点'),
    stored: async () =>
      (await scheduleApi.listTrainProofs(around)).data.map(({ description }) => description),
    becomes: '起点',
  },
  {
    what: 'a photo of the team',
    person: 'captain',
    path: '/team/photo',
    form: Photos,
    ready: '添加新照片',
    first: () => type('新照片的描述', '南门'),
    correct: () => type('新照片的描述', '北门'),
    // Choosing the picture is what sends it, so the description has to be there before.
    send: () => choose(PICTURE),
    stored: async () =>
      (await teamApi.getTeamPhotos(501)).data.flatMap(({ description }) =>
        /^[南北]门$/.test(description ?? '') ? description : [],
      ),
    becomes: '北门',
  },
  {
    what: 'a sign-up',
    path: '/team/501/discussion/messages',
    form: SignupForm,
    props: () => ({ teamId: 501 }),
    first() {
      type('标题', '新桥来回')
      type('地点', '南门')
    },
    correct: () => type('地点', '北门'),
    // Deleted messages don't count, so a first sign-up may be taken back and replaced.
    stored: async () =>
      (await discussionApi.getDiscussionMessages(501)).data.items.flatMap(({ signup, deletedAt }) =>
        signup?.title === '新桥来回' && !deletedAt ? signup.place : [],
      ),
    becomes: '北门',
  },
  {
    what: 'the course of a race',
    person: 'veteran',
    path: '/routes/race-courses',
    form: ImportCourse,
    props: () => ({ courses: [] }),
    first: () => type('赛事名称', '环湖'),
    correct: () => type('赛事名称', '环山'),
    send: () => choose(COURSE),
    stored: async () => (await routesApi.raceCourses()).data.map(({ raceName }) => raceName),
    becomes: '环山',
  },
  {
    what: 'a word about a segment',
    path: '/segments/*/comments',
    form: TeamComments,
    async props() {
      around = (await trainingSegmentApi.list()).data[0]!.id
      return { segmentId: around, teamId: 501 }
    },
    first: () => type('写留言', '下坡收着点'),
    correct: () => type('写留言', '下坡放开跑'),
    // Other runners may have commented on this segment, so only own comments count.
    stored: async () =>
      (await trainingSegmentApi.comments(around, 501)).data.flatMap(({ mine, body }) => (mine ? body : [])),
    becomes: '下坡放开跑',
  },
]

// Only the form is mounted and no toast host, so the host is declared ready here, once for all
// rows.
markToastHostReady()

test.each(FORMS)('$what: what is put right after a lost answer stands, and it alone', async (one) => {
  const {
    person = 'runner',
    path,
    form,
    props,
    ready = '',
    first,
    correct,
    send = submit,
    stored,
    becomes,
  } = one
  const service = await startService()
  setActivePinia(createPinia())
  await signInPage(person)
  const told = [vi.spyOn(notices, 'error'), vi.spyOn(notices, 'warning')]
  // A failure may be told on the page or in a toast; either is enough.
  const isTold = () => all('[role=alert]').length > 0 || told.some(({ mock }) => mock.calls.length > 0)
  const page = mount(form, { props: await props?.(), attachTo: document.body })
  await expect.poll(() => document.body.textContent).toContain(ready)
  // A read that ends later could still change the form while it is being filled in.
  await expect.poll(() => queryClient.isFetching()).toBe(0)
  expect(await stored()).toEqual([])

  await first()
  await nextTick()
  // Ordered only now and for a single matching POST, so that the first sending loses its answer
  // and the second gets one.
  await callsOf(service, person)('POST', '/sample/cut', { path, method: 'POST', times: 1 })
  send()
  await expect.poll(isTold).toBe(true)
  // Proves that the request arrived although the page reported a failure. Without this, a request
  // that never arrived would pass as a lost answer.
  expect(await stored()).toHaveLength(1)

  await correct()
  await nextTick()
  send()
  // For the team session this must be 北门 alone: 南门 would mean that the correction was ignored, and
  // both that a second session was created.
  await expect.poll(stored).toEqual([becomes])
  // A form left in the body would be found first by the helpers in the next row.
  page.unmount()
  await signOutPage()
})
