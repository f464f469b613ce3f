/** How the pages of the virtual services look. */
export const SERVICE_STYLE = `
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #eef2f6; color: #16202a;
    font: 16px/1.5 system-ui, sans-serif; }
  main { width: min(26rem, calc(100vw - 2rem)); box-sizing: border-box; padding: 2rem; background: #fff;
    border-radius: 16px; box-shadow: 0 12px 40px #16202a1f; text-align: center; }
  small { display: inline-block; padding: .2rem .8rem; border-radius: 1rem; background: #fff1d6; color: #7a4b00; }
  h1 { margin: 1rem 0 .25rem; font-size: 1.35rem; }
  p { margin: 0; color: #51606e; }
  output { display: block; margin: 1.25rem 0; font-size: 1.9rem; font-weight: 600; }
  div { display: grid; grid-template-columns: 1fr 1fr; gap: .75rem; }
  button { padding: .75rem; border: 1px solid #c3cdd6; border-radius: 10px; background: #fff; font: inherit;
    font-weight: 600; cursor: pointer; }
  button:is([value=approve], [value=pay]) { border-color: #1667c7; background: #1667c7; color: #fff; }
  button:disabled { opacity: .5; }
  button:focus-visible { outline: 3px solid #8dbdf5; outline-offset: 2px; }
`
