/*
 * Turns followPointing into a service and exports that as default.
 */
import { service } from '../../../places/service'
import { followPointing } from './followPointing'

export default service(followPointing)
