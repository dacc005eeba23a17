export const PANEL_STYLE = `
  :root { color-scheme: light dark; font: 13px/1.5 Pages, system-ui, sans-serif;
    color: var(--foreground, CanvasText); background: var(--background, Canvas); }
  * { box-sizing: border-box; margin: 0; }
  form { display: flex; flex-direction: column; gap: 12px; height: 100vh; padding: 20px 22px; }
  h1 { font-size: 15px; line-height: 1.35; }
  h1.warning::before, h1.error::before { content: "⚠︎ "; color: #d97706; }
  .detail { flex: 1; overflow: auto; white-space: pre-wrap; overflow-wrap: anywhere; }
  .point { display: inline-block; padding-left: 0.85em; text-indent: -0.85em; }
  ::-webkit-scrollbar { width: 10px; }
  ::-webkit-scrollbar-thumb { border: 2px solid transparent; border-radius: 5px;
    background: #8886 padding-box; }
  .problem { font-weight: 600; }
  footer { display: flex; flex-direction: row-reverse; gap: 8px; }
  footer .aside { margin-right: auto; }
  button, input { font: inherit; color: inherit; padding: 5px 14px; border-radius: 7px;
    border: 1px solid #8886; background: #8881; }
  button.default { color: var(--primary-foreground, Canvas); background: var(--primary, CanvasText);
    font-weight: 600; box-shadow: 0 1px 3px #0003; }
  :focus-visible { outline: 2px solid var(--ring, CanvasText); outline-offset: 2px; }
  input { width: 100%; padding-inline: 10px; }
  [data-panel="file"] footer { order: 1; }
  nav { flex: 1; overflow: auto; padding: 4px; border: 1px solid #8884; border-radius: 9px; }
  nav button { display: block; width: 100%; border: 0; background: none; text-align: left;
    padding-inline: 8px; outline-offset: -2px; overflow-wrap: anywhere; }
  nav button:hover { background: #8882; }
  nav button[aria-current] { background: #8884; }
  [data-panel="notification"] form { padding: 0; }
  [data-panel="notification"] button { flex: 1; display: grid; align-content: center; gap: 2px;
    border: 0; border-radius: 0; text-align: left; overflow: hidden; outline: 0; }
`;
