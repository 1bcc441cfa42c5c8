/*
 * Starts both share watchers for a studio and gives them the same signal.
 */
import { service } from '../../places/service'
import { followShare } from './followShare'
import { offerToStopOthers } from './othersShare'

export default service((studio, signal) => {
  followShare(studio, signal)
  offerToStopOthers(studio, signal)
})
