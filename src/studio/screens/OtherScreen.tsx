import type { StudioScreenName } from '../page/chooseScreen'
import { CaptureTroubleScreen } from './CaptureTroubleScreen'
import { EndScreen } from './EndScreen'
import { RefusalScreen } from './RefusalScreen'
import { WaitingForHostScreen } from './WaitingForHostScreen'

const SCREENS = {
  refusal: RefusalScreen,
  'waiting-for-host': WaitingForHostScreen,
  'capture-trouble': CaptureTroubleScreen,
  ended: EndScreen,
}

export interface OtherScreenProps {
  name: Exclude<StudioScreenName, 'live' | 'leaving'>
}

/** What is shown instead of the live Studio, to those who are not in the session yet or no more. */
export default function OtherScreen({ name }: OtherScreenProps) {
  const Screen = SCREENS[name]
  return <Screen />
}
