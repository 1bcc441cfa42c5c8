import { service } from '../places/service'
import { followUrgentQueries } from './UrgentQueries'

/** Watches the chat for the host, also while no notice is on the page. */
export default service(followUrgentQueries)
