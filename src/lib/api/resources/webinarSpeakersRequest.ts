import { requestJson, type JsonRequest } from '../requestJson'

/** A request about a webinar's invited speakers. `ids` holds the webinar's id, then a speaker's. */
export const webinarSpeakersRequest = (ids: readonly string[], options?: JsonRequest) =>
  requestJson(`/webinar-speakers/${ids.map(encodeURIComponent).join('/')}`, options)
