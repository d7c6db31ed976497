import { shallowReactive, shallowRef } from 'vue'
import type { CoachContextRef } from './api/coach'
import type { QuotedSource } from './api/coach-stream'
import type { TrainResultItem } from './api/records'
import type { DateKey } from './time'

/** How a room opens another view, or a page over it: it asks here, and the root view answers. */

/** The views, and what each can be asked to show first. */
export interface ViewRequests {
  home: { focus: 'today' | InnerPages['home'] }
  training:
    | {
        focus:
          | 'today'
          | 'calendar'
          | 'plan'
          | 'training'
          | 'statistics'
          | 'segments'
          | 'strength'
          | 'load'
          | 'quality'
          | 'upcoming'
        /** Back leads to the tab that is left. */
        returns?: true
      }
    | { focus: 'calendar'; day: string }
    | { day: string }
  /** `today` stays with what was open last. */
  groups: { focus: 'today' | InnerPages['groups'] }
  coach:
    | { focus: 'today' }
    | ({ question: string; about?: CoachContextRef } & QuotedContext)
    /** Begins a conversation with a chapter before the coach. */
    | { chapter: BookPosition; question?: string }
    /** Begins what the runner goes on writing; the hint says what is still missing. */
    | { draft: string; hint?: string }
    | {
        chatId: number
        messageId?: string
        /** The book that leads there */
        from?: BookPosition
        /** Goes at once */
        question?: string
        quoted?: QuotedSource
        /** Hands over what the runner was writing elsewhere. */
        takeTyped?: () => string
      }
  /** For the people who run the coach */
  traces: { focus: 'today' }
}
export type ViewKey = keyof ViewRequests

/** Some views hold several pages, each with an address of its own. */
export interface InnerPages {
  /** The other tabs have no address. */
  home: 'routes' | 'library'
  /** None of them is the records. */
  training: 'calendar' | 'plan' | 'statistics' | 'segments' | 'strength'
  /** Where teams are found, a team's page (`501/members`), the friends, or the chat with one: `friends/1007` */
  groups: 'find' | 'friends' | `${'friends' | number}/${string}`
}
/** Which of them each view shows, or will when it is on the screen again */
export const innerPages = shallowReactive<{ [View in keyof InnerPages]?: InnerPages[View] | null }>({})

/** A book of the library is known by its title, a runner's own by its id. */
export type BookSource = { kind: 'library'; title: string } | { kind: 'upload'; id: number; title: string }
/** Where a book was opened */
export type BookOpener = 'shelf' | 'home' | 'library' | 'upload' | 'coach'
/** Where it opens; without one it opens where the runner stopped reading. */
export interface BookLanding {
  /** The reader's part: see `partOfChapter` */
  part: number
  /** The paragraph */
  anchor?: string | null
  /** Words of the paragraph that is meant */
  quote?: string | null
}

/** Where in a book the runner was, so that he finds back */
export interface BookPosition {
  source: BookSource
  /** From 0; null for the guide */
  chapter: number | null
  landing: BookLanding
  /** 《先跑慢》能说话的速度 */
  label: string
}

/** The pages that lie over a view. Each gets its request as props. */
export interface PageRequests {
  activity: {
    id: number
    /** What the list knew of it; the page begins with that. */
    known?: TrainResultItem
    /** The runner was asked how it felt: that place comes into view. */
    asksFeeling?: boolean
    /** A teammate's, seen through this team */
    teamId?: number | null
    /** A friend's */
    friendUserId?: number | null
  }
  /** Where the runner asks for a plan; what is known of it already goes into the form. */
  planRequest: {
    noRace?: boolean
    raceDate?: DateKey
    /** As plans name it: 半程马拉松 */
    raceProject?: string
    weeklyTrainableDays?: number
  }
  /** A book that is read; `openBook` opens it. */
  book: {
    source: BookSource
    from?: BookOpener
    landing?: BookLanding | null
  }
}
export type PageKey = keyof PageRequests

/** What is on the screen, as the root view tells it: a view, and the page that may lie over it */
export const currentScreen = shallowReactive<{ view: ViewKey | null; over: PageKey | null }>({
  view: null,
  over: null,
})

type ViewRequest = { [View in ViewKey]: { view: View; request?: ViewRequests[View] } }[ViewKey]
export type PageRequest = { [Page in PageKey]: { page: Page; request: PageRequests[Page] } }[PageKey]

/** A new object each time, so that asking for the same again is a request too. */
export const requestedView = shallowRef<ViewRequest | null>(null)
export function openView<View extends ViewKey>(view: View, request?: ViewRequests[View]) {
  requestedView.value = { view, request } as ViewRequest
}

export interface QuotedContext {
  /** The passage that it is about */
  quoted?: QuotedSource
}

interface QuestionContext extends QuotedContext {
  about?: CoachContextRef
  /** What it is called; an activity is known by its own name. */
  label?: string
}
export const requestedQuestion = shallowRef<({ question: string } & QuestionContext) | null>(null)
/** The coach answers at once, beside what is on the screen. */
export function askCoach(question: string, asked?: QuestionContext) {
  requestedQuestion.value = { question, ...asked }
}

export const requestedPage = shallowRef<PageRequest | null>(null)
export function openPage<Page extends PageKey>(page: Page, request: PageRequests[Page]) {
  requestedPage.value = { page, request } as PageRequest
}
