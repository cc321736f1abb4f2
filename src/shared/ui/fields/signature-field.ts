/*
 * Draws a labelled canvas with a Clear button and ties it to a signature pad. The pad holds the
 * strokes, and handlers find it again through the canvas's id, so the id must be unique in the
 * page. Lifting the pen reports a picture, clearing reports null.
 */
import './signature-field.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { isSignature } from '../../rules/invoices/signature.ts'
import { attach, type SignaturePad } from './signature-pad.ts'

export interface SignatureFieldOptions {
  id: string
  label: string
  /** A signature given before. It shows until somebody draws over it. */
  value?: string | null
  /** Gets the picture each time the pen is lifted, and null when the pad was cleared. */
  onChange?: (png: string | null) => void
}

/**
 * Keyed by canvas, so a pad outlives redraws and can go when its canvas does.
 */
const pads = new WeakMap<Element, SignaturePad>()

/** A named pad to sign or draw on. */
export function signatureField({ id, label, value, onChange }: SignatureFieldOptions): TemplateResult {
  // A value that `isSignature` refuses counts as none.
  const saved = isSignature(value) ? value : null
  const canvasOf = () => document.getElementById(id) as HTMLCanvasElement
  // The picture holds all strokes so far. A mere tap leaves a stroke of one point, which counts as
  // empty and reports nothing.
  const lift = () => {
    const pad = pads.get(canvasOf())
    if (pad && !pad.isEmpty()) onChange?.(pad.toDataURL())
  }
  const clear = () => {
    pads.get(canvasOf())?.clear()
    canvasOf().parentElement?.classList.remove('has-ink')
    onChange?.(null)
  }
  return html`<div class="fld">
    <div class="apart sig-head">
      <span class="fld-label" id="${id}-label">${label}</span>
      <button type="button" class="btn btn-text" aria-describedby="${id}-label" @click=${clear}>Clear</button>
    </div>
    <div class="sig">
      ${saved ? html`<img src=${saved} alt="Saved signature" />` : nothing}
      <p>${saved ? 'Signed — draw again to replace' : 'Sign here'}</p>
      <canvas
        id=${id}
        role="img"
        aria-labelledby="${id}-label"
        tabindex="-1"
        ${ref(prepare)}
        @signature-ink=${showInk}
        @pointerup=${lift}
      ></canvas>
    </div>
    <p class="fld-err" id="${id}-err" role="alert"></p>
  </div>`
}

/**
 * lit calls this without an element when the canvas goes. Attaching twice would double the
 * listeners.
 */
function prepare(canvas?: Element): void {
  if (canvas && !pads.has(canvas)) pads.set(canvas, attach(canvas as HTMLCanvasElement))
}

function showInk(event: Event): void {
  ;(event.currentTarget as Element).parentElement?.classList.add('has-ink')
}
