import { ModelText } from '@/components/model/ModelText'
import guide from '../../../../docs/api.md?raw'
import { publicApiAddress } from '../pieces/literals'

const SAMPLE_ROOT = 'https://live.example.com/api/v1'

/** What a key opens, with the addresses of this platform. Load it lazily. */
export default function ApiGuide() {
  return <ModelText text={guide.replaceAll(SAMPLE_ROOT, publicApiAddress('/v1'))} />
}
