/** A key that nobody may read once its dialog has closed: only this object is passed on, so that emptying it is enough. */
export interface Secret {
  text: string
}
