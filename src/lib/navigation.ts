import { shallowReactive, shallowRef } from 'vue'
import type { CoachContextRef } from './api/coach'
import type { QuotedSource } from './api/coach-stream'
import type { TrainResultItem } from './api/records'
import type { DateKey } from './time'

/** How any room opens another view, or a page over it: the shell watches these requests. */

/** The views, and what each can be asked to show */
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
        /** Back returns to the tab that was open before. */
        returns?: true
      }
    | { focus: 'calendar'; day: string }
    | { day: string }
  /** `today` opens the first page of the last open team, or the list of friends. */
  groups: { focus: 'today' | InnerPages['groups'] }
  coach:
    | { focus: 'today' }
    | ({ question: string; about?: CoachContextRef } & QuotedContext)
    /** Starts a conversation about a chapter. */
    | { chapter: BookPosition; question?: string }
    /** Starts a message for the runner to complete; the hint says what is missing. A conversation begins with it. */
    | { draft: string; hint?: string; about?: CoachContextRef }
    | {
        chatId: number
        messageId?: string
        /** The position in a book from which the runner comes */
        from?: BookPosition
        /** Sent without another press */
        question?: string
        quoted?: QuotedSource
        /** Takes over what the runner was typing elsewhere. */
        takeTyped?: () => string
      }
  /** For the people who operate the coach */
  traces: { focus: 'today' }
}
export type ViewKey = keyof ViewRequests

/** Some views hold several pages, each with an address of its own. */
export interface InnerPages {
  /** The other tabs have no address of their own. */
  home: 'routes' | 'library'
  /** The records have no name here: for them `innerPages.training` is null. */
  training: 'calendar' | 'plan' | 'statistics' | 'segments' | 'strength'
  /** The search for teams, a team's page (`501/members`), the friends, or the chat with a friend (`friends/1007`) */
  groups: 'find' | 'friends' | `${'friends' | number}/${string}`
}
/** The page that each view shows, or will show when it is on the screen again */
export const innerPages = shallowReactive<{ [View in keyof InnerPages]?: InnerPages[View] | null }>({})

/** Library books are identified by their title, uploaded ones by their id. */
export type BookSource = { kind: 'library'; title: string } | { kind: 'upload'; id: number; title: string }
/** Where a book was opened */
export type BookOpenedFrom = 'shelf' | 'home' | 'library' | 'upload' | 'coach'
/** The position at which a book opens; without one, it opens where the runner stopped reading */
export interface BookLanding {
  /** In a library book the index of the part, in an uploaded one that of the chapter: see `partOfChapter` */
  part: number
  /** The paragraph: `12`, or `3.12` on leaf 3 of an uploaded chapter */
  anchor?: string | null
  /** The text to look for; it takes precedence over the paragraph. */
  quote?: string | null
  /**
   * The runner has chosen this chapter to read on. Otherwise they only look something up, and where they stopped reading
   * stays until they go on from there or read another chapter.
   */
  isReading?: boolean
}

/** A position in a book to which the runner can return */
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
    /** The record, if it is loaded already; its figures are shown until the whole activity has loaded. */
    known?: TrainResultItem
    /** The runner wants to say how the run felt, so the page scrolls to that question. */
    asksFeeling?: boolean
    /** For a team mate's activity: the team through which the runner may see it */
    teamId?: number | null
    /** For a friend's activity */
    friendUserId?: number | null
  }
  /** The form for a new plan, filled in with what is known already */
  planRequest: {
    noRace?: boolean
    raceDate?: DateKey
    /** The race distance as plans name it: 半程马拉松 */
    raceProject?: string
    /** 3:05:00 */
    goalTime?: string
    weeklyTrainableDays?: number
  }
  /** An open book; use `openBook` to open one. */
  book: {
    source: BookSource
    from?: BookOpenedFrom
    landing?: BookLanding | null
  }
}
export type PageKey = keyof PageRequests

/** What is on the screen: a view, and the page that may lie over it. Only the shell sets it. */
export const currentScreen = shallowReactive<{ view: ViewKey | null; over: PageKey | null }>({
  view: null,
  over: null,
})

type ViewRequest = { [View in ViewKey]: { view: View; request?: ViewRequests[View] } }[ViewKey]
export type PageRequest = { [Page in PageKey]: { page: Page; request: PageRequests[Page] } }[PageKey]

/** A new object each time, so that the same request can be made again. */
export const requestedView = shallowRef<ViewRequest | null>(null)
export function openView<View extends ViewKey>(view: View, request?: ViewRequests[View]) {
  requestedView.value = { view, request } as ViewRequest
}

export interface QuotedContext {
  /** The passage that the question is about */
  quoted?: QuotedSource
}

interface QuestionContext extends QuotedContext {
  about?: CoachContextRef
  /** The title of `about` above the conversation; the runner's own activities don't need one. */
  label?: string
}
export const requestedQuestion = shallowRef<({ question: string } & QuestionContext) | null>(null)
/** Sends the question without another press. The coach answers on the current page, or in his own view. */
export function askCoach(question: string, asked?: QuestionContext) {
  requestedQuestion.value = { question, ...asked }
}

export const requestedPage = shallowRef<PageRequest | null>(null)
export function openPage<Page extends PageKey>(page: Page, request: PageRequests[Page]) {
  requestedPage.value = { page, request } as PageRequest
}
