/*
 * Runs the start-up work first, then renders the app into the `root` element if there is one.
 */
import '@/lib/safety/trustedTypes'
import './styles.css'
import { createRoot } from 'react-dom/client'
import { AppRoot } from '@/app/AppRoot'
import { startUp } from '@/app/startUp'

startUp()
if (__DEV_PAGES__) void import('@/realtime/media/offerToBrowserTests')
const root = document.getElementById('root')
if (root) createRoot(root).render(<AppRoot />)
