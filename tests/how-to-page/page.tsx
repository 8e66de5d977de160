/** A page with all drawings that explain how to measure. Out of sight below them are the buttons that open an explanation. */
import { createRoot } from 'react-dom/client'
import { HowTo } from '../../renderer/volume-measure/how-to/how-to.tsx'
import { DRAWINGS } from '../../renderer/volume-measure/how-to/how-to-step-animation.tsx'

createRoot(document.getElementById('root')!).render(
  <div style={{ height: 400, overflow: 'auto' }}>
    <div id="all" style={{ display: 'flex', height: 300 }}>
      {Object.entries(DRAWINGS).map(([id, Schematic]) => <div key={id} id={id} style={{ width: 64, height: 64 }}><Schematic /></div>)}
    </div>
    <div style={{ height: 2000 }} />
    <HowTo step="abc-a" button="picture" cellElement={null} />
    <HowTo step="auto-range" button="sign" cellElement={null} />
  </div>,
)
