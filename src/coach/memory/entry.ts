/** What can be mended of a fact or a note */
export interface Entry {
  text: string
  /** What a judgment rests on; other entries have none. */
  basis?: string
}
