import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { ToastPortal } from './shared/ToastPortal'
import './styles/tokens.css'
import './styles/base.css'
import './styles/components.css'

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <ToastPortal />
  </StrictMode>,
)
