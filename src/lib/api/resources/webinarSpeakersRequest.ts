import { requestJson, type JsonRequest } from '../requestJson'

/** A request about a webinar's invited speakers: by the webinar's id, and a speaker's after it. */
export const webinarSpeakersRequest = (ids: readonly string[], options?: JsonRequest) =>
  requestJson(`/webinar-speakers/${ids.map(encodeURIComponent).join('/')}`, options)
