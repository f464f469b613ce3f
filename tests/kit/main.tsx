/*
 * Mounts the kit page in React's strict mode, with its language and first dialog taken from the
 * query string, so an address alone decides what is shown.
 */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import '../../renderer/src/styles/tokens.css'
import '../../renderer/src/styles/base.css'
import '../../renderer/src/styles/components.css'
import './kit.css'
import { isSupportedLanguage, setLanguage } from '../../renderer/src/shared/i18n'
import { KitPage } from './KitPage'

const query = new URLSearchParams(location.search)
const language = query.get('language')
// Set before the first render, with English for whatever the check rejects.
setLanguage(isSupportedLanguage(language) ? language : 'en')

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <KitPage firstDialog={query.get('dialog') ?? ''} />
  </StrictMode>,
)
