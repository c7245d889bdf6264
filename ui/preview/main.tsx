import '../kit/theme/index.css'
import { createRoot } from 'react-dom/client'
import { Preview } from './Preview'

createRoot(document.getElementById('preview')!).render(<Preview />)
