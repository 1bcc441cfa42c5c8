import { loadScreenShare } from '@/realtime/local-media/screen/client/createScreenShare'
import { loadAhead } from '../../places/loadAhead'
import { service } from '../../places/service'
import { followShare } from './followShare'

loadAhead(loadScreenShare)

export default service(followShare)
