// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import type { LibraryThought, ThoughtSubject } from '@/lib/api/thoughts'
import { fitWords, qrCodeLinkOf, verticalQuoteText } from './card/words'
import { summarizeThoughtAuthors, thoughtActivityLine, thoughtPlaceLabel, thoughtSourceLabel } from './labels'
import { groupThoughtsByParagraph } from './places'
import { thoughtIdIn } from './public/address'
import { bookLine, bookToReadText, chapterLine, stanceLine } from './public/words'
import {
  buildThoughtCreateBody,
  defaultShareTeams,
  loadLastShareTeams,
  type LibraryShareTarget,
} from './share'
import { sentText } from './sharing/audience'

// The share tests write to `localStorage`, and a value left there would decide the next case.
beforeEach(() => localStorage.clear())

/**
 * A minimal thought about a passage. `more` is spread last, so a case can override any default.
 */
const thought = (more: Partial<LibraryThought>): LibraryThought => ({
  id: 1,
  source: 'LIBRARY',
  anchor: 'PASSAGE',
  bookTitle: '先跑慢',
  author: {},
  createdAt: '2026-12-01T08:00:00Z',
  agreeCount: 0,
  commentCount: 0,
  comments: [],
  ...more,
})

// Each row holds the changed fields, then the expected place, activity line and source label. A
// thought about a book leaves out the chapter, and one about a topic leaves out both book and
// chapter, although the thought below has them all.
test.each([
  [
    { anchor: 'PASSAGE' },
    '《先跑慢》长跑为什么要长',
    '在《先跑慢》长跑为什么要长写了想法',
    'AI 解析，不是原文',
  ],
  [{ anchor: 'BOOK' }, '《先跑慢》', '分享了《先跑慢》', 'AI 解析，不是原文'],
  [{ anchor: 'TOPIC' }, '主题卡 · 几本书怎么说', '分享了一张主题卡', 'AI 综合解析'],
  [
    { source: 'UPLOAD', target: 'upload:7:a2' },
    '《先跑慢》长跑为什么要长',
    '在《先跑慢》长跑为什么要长写了想法',
    'AI 解析',
  ],
  [
    { source: 'UPLOAD', part: 'overview', target: 'upload:7:a2' },
    '《先跑慢》长跑为什么要长',
    '在《先跑慢》长跑为什么要长写了想法',
    'AI 导读',
  ],
] as const)(
  'the labels of a thought with %j say what it is about, and that AI wrote the text that it quotes',
  (more, place, activity, source) => {
    // The title already has 《》 and an edition after it. The rows expect 《先跑慢》, so the brackets
    // mustn't be doubled and the edition has to go.
    const one = thought({ bookTitle: '《先跑慢》（第二版）', chapterTitle: '长跑为什么要长', ...more })
    expect([thoughtPlaceLabel(one), thoughtActivityLine(one), thoughtSourceLabel(one)]).toEqual([
      place,
      activity,
      source,
    ])
  },
)

test('a thought belongs to the paragraph in which its quote begins, whatever spaces and line breaks the quote has', () => {
  // Without its spaces, the first quote is 慢一点，心率还是, which starts in paragraph 1 and runs on into
  // paragraph 2. The second, 慢下来, stands in paragraphs 0 and 2, and the earlier one counts.
  const paragraphs = ['慢下来', '再\u3000慢  一点，', '心率还是 136，慢下来']
  const thoughts = [
    thought({ id: 1, quote: '慢 一点，\r\n  心率还是' }),
    thought({ id: 2, quote: '慢下来' }),
    thought({ id: 3, quote: '书里没有' }),
    thought({ id: 4, anchor: 'CHAPTER', quote: '慢下来' }),
  ]
  // `rest` gets the thought whose quote isn't in the text, and also the one about the whole
  // chapter, although its quote does occur in paragraph 0.
  const { byParagraph, rest, quotes } = groupThoughtsByParagraph(paragraphs, thoughts)
  // The map keeps the order in which thoughts were placed, so paragraph 1 comes before paragraph
  // 0.
  expect([...byParagraph].map(([at, those]) => [at, those.map(({ id }) => id)])).toEqual([
    [1, [1]],
    [0, [2]],
  ])
  expect(rest.map(({ id }) => id)).toEqual([3, 4])
  expect(quotes).toHaveLength(2)
})

test('thoughts are counted by origin: the runner’s own, those from each team, and those from friends', () => {
  // An empty `via` counts as a friend, not as a team without a name.
  const those = [{ mine: true }, { via: '江湾跑团' }, { via: '' }, { via: '江湾跑团' }]
  expect(summarizeThoughtAuthors(those)).toBe('我 1 · 江湾跑团 2 · 好友 1')
})

test('a thought about a topic is sent without title and quote, and one about an uploaded book never goes to friends', () => {
  const place: ThoughtSubject = {
    source: 'LIBRARY',
    anchor: 'TOPIC',
    topicKey: 'wall',
    quote: '为什么会撞墙？',
  }
  // The target has both a quote and a title, so their absence from the body below is the work of
  // `buildThoughtCreateBody`.
  const target: LibraryShareTarget = { ...place, title: '为什么会撞墙？', surface: 'topic' }
  // The text is blank, which has to become null rather than an empty string.
  const topic = buildThoughtCreateBody(target, '  ', [501], [1007])
  expect(topic).toMatchObject({ body: null, quote: null, topicKey: 'wall', friendIds: [1007] })
  // `toHaveProperty` would also find a key whose value is undefined, so the key itself has to be
  // missing.
  expect(topic).not.toHaveProperty('title')
  // The same friend 1007 is passed as before, but for an upload the list has to come out empty.
  // With a passage as anchor the quote is kept, and the text loses its outer spaces.
  const upload = buildThoughtCreateBody(
    { ...target, source: 'UPLOAD', anchor: 'PASSAGE', uploadId: 7 },
    ' 好 ',
    [501],
    [1007],
  )
  expect(upload).toMatchObject({ uploadId: 7, body: '好', quote: '为什么会撞墙？', friendIds: [] })
})

// In the first row 503 is no longer offered and "502" is a string, so only 501 remains. Broken
// JSON counts as nothing stored, and the only team is chosen. With two teams offered and none of
// them stored, nothing is preselected.
test.each([
  ['[503,501,"502"]', [{ id: 501 }, { id: 502 }], [501]],
  ['{"broken', [{ id: 501 }], [501]],
  ['[503]', [{ id: 501 }, { id: 502 }], []],
])(
  'with %s stored, the last chosen teams that still exist are preselected, or else the only team',
  (stored, offered, chosen) => {
    localStorage.setItem('klvr.library.share-teams', stored)
    expect(defaultShareTeams(offered, loadLastShareTeams())).toEqual(chosen)
  },
)

test('after a thought was shared, the toast names up to three recipients; if there are more, it also says how many', () => {
  const place = (name: string) => ({ id: 1, name })
  const teams = ['江湾跑团', '周三夜跑'].map(place)
  // The public feed counts as a recipient and comes first: with two teams that makes three, which
  // still fit without a number.
  expect(sentText({ teams, friends: [], isPublic: true })).toBe('已发到全站公开、江湾跑团、周三夜跑')
  // One public feed, two teams and two friends make 5. The number is the total, not the two that
  // are left unnamed.
  expect(sentText({ teams, friends: ['沈南星', '周遥'].map(place), isPublic: true })).toBe(
    '已发到全站公开、江湾跑团、周三夜跑 等 5 处',
  )
})

test('the words on a card are as large as fits, and its QR code leads to the thought, or without a valid id to the site', () => {
  // `along` limits the length of a line, and `across` the space for all lines side by side.
  const room = { along: 360, across: 500 }
  const [short, long, endless] = [12, 150, 2000].map((length) => fitWords('慢'.repeat(length), room))
  expect(short!.size).toBeGreaterThan(long!.size)
  // Equality is allowed here, unlike between the short and the long text, so both may end at the
  // same size.
  expect(long!.size).toBeGreaterThanOrEqual(endless!.size)
  // Lines are 1.55 times the character size apart. Even 2000 characters mustn't take more than the
  // 500 available.
  expect(endless!.lines * endless!.size * 1.55).toBeLessThanOrEqual(room.across)
  // Ten characters fit in two lines of five, unless the second line would begin with a comma.
  const [plain, comma] = ['慢慢慢慢慢慢慢慢慢慢', '慢慢慢慢慢，慢慢慢慢'].map((text) =>
    fitWords(text, { along: 300, across: 186 }),
  )
  // At size 60 a line of 300 holds 5 characters, and two lines take 2 × 60 × 1.55 = 186, which is
  // exactly the room. The comma is the sixth character and would open the second line, so that
  // text needs a smaller size.
  expect(comma!.size).toBeLessThan(plain!.size)
  expect(verticalQuoteText('慢'.repeat(150))).toHaveLength(150)
  // One character over the limit of 150 leaves 148 and the ellipsis, 149 in all.
  expect(verticalQuoteText('慢'.repeat(151))).toBe(`${'慢'.repeat(148)}…`)
  // `new URL` throws on a relative address, so this also checks that the links are absolute.
  expect(
    [0, -1, 1.5, null].map((thoughtId) => new URL(qrCodeLinkOf({ thoughtId }).address).pathname),
  ).toEqual(Array(4).fill('/'))
  expect(qrCodeLinkOf({ thoughtId: 12 }).address).toMatch(/\/s\/thought\/12$/)
})

// A slash at the end is accepted, but letters after the digits aren't. Zero is no id, and neither
// is a number too large to be represented exactly.
test.each([
  ['/s/thought/12', 12],
  ['/s/thought/12/', 12],
  ['/s/thought/12x', null],
  ['/s/thought/0', null],
  ['/s/thought/99999999999999999999', null],
  ['/s/abc', null],
])('the id of the thought in the address %s is %s', (pathname, id) => {
  expect(thoughtIdIn({ pathname })).toBe(id)
})

test('the public page shows a topic’s question without 《》, and says in words which side a thought takes', () => {
  // For a topic, `bookTitle` holds the question. There is no single book to read then, so the
  // library's name is expected instead.
  const topic = { anchor: 'TOPIC', bookTitle: '为什么会撞墙？' } as const
  expect([bookLine(topic), bookToReadText(topic)]).toEqual(['为什么会撞墙？', 'Strivon 跑步书馆'])
  expect([bookLine({ bookTitle: '《先跑慢》' }), bookLine({})]).toEqual(['《先跑慢》', 'Strivon 跑步书馆'])
  // Chapters count from 0, so 0 has to give chapter 1 and mustn't be taken for a missing value.
  expect([chapterLine({ chapter: 0 }), chapterLine({ chapter: null })]).toEqual(['第 1 章', ''])
  // Spaces around a known side are ignored, an unknown side is shown as it is, and a label wins
  // over the side.
  const sides = [{ stance: ' side_b ' }, { stance: 'mixed' }, { stance: 'A', stanceLabel: '先减量' }, {}]
  expect(sides.map(stanceLine)).toEqual(['支持立场 B', 'mixed', '先减量', ''])
})
