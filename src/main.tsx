import '@/lib/trustedTypes'
import './styles.css'
import { createRoot } from 'react-dom/client'
import { AppRoot } from '@/app/AppRoot'

const root = document.getElementById('root')
if (root) createRoot(root).render(<AppRoot />)
