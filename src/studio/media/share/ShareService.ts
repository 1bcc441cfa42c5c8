import { service } from '../../places/service'
import { followShare } from './followShare'

export default service(followShare)
