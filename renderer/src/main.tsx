/*
 * Starts the page: styles first, then the page-wide setup, then the application.
 */
import './styles/tokens.css'
import './styles/base.css'
import './styles/components.css'
import './styles/frame.css'
import './styles/account.css'
import './styles/screen.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { App } from './app/App'
import { initializeAnalyticsFingerprint } from './shared/desktop/analytics'
import { pressOnceWhileEnterIsHeld } from './shared/kit/keyboard'
import './shared/desktop/debugAdvanced' // Its switch is there before the first screen is.

initializeAnalyticsFingerprint()
pressOnceWhileEnterIsHeld()

// In development StrictMode mounts effects twice, so each effect below must be undone fully by its
// cleanup.
createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <App />
  </StrictMode>,
)
