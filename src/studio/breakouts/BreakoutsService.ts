/*
 * Offers the following of breakout rooms as a studio service.
 */
import { service } from '../places/service'
import { followBreakoutRooms } from './breakoutsOf'

export default service(followBreakoutRooms)
