/** The pages that the user's browser shows after a sign-in. They contain nothing from the request. */
const page = (content: string) => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Brenvik</title>
<style>
  :root { color-scheme: light dark; }
  body {
    display: grid; place-content: center; min-height: 100vh; margin: 0;
    font: 15px/22px system-ui, sans-serif;
    color: light-dark(#3b3b41, #cdcdcd); background: light-dark(#f4f4f6, #121212);
  }
  main {
    width: 300px; padding: 32px; border-radius: 10px; text-align: center;
    background: light-dark(#ffffff, #202020); box-shadow: 0 0 0 1px light-dark(#dededf, #313131);
  }
  h1 { margin: 0 0 8px; font-size: 17px; color: light-dark(#17171a, #f0f0f1); }
  p { margin: 0; }
  svg { width: 28px; margin-bottom: 12px; fill: none; stroke: #3fb67a; stroke-width: 2; }
</style>
</head>
<body><main>${content}</main></body>
</html>`;

/**
 * Built once when the module loads, since nothing in it varies. The script asks the tab to close
 * after two seconds. Browsers may ignore close() for a tab that no script opened, so the text also
 * tells the user to close it.
 */
export const SUCCESS_PAGE = page(`
<svg viewBox="0 0 24 24" aria-hidden="true"><path d="m5 13 4 4L19 7"/></svg>
<h1>Signed in successfully</h1>
<p>You can close this tab and return to Brenvik.</p>
<script>setTimeout(() => close(), 2000)</script>`);

/**
 * The message goes into the HTML as it stands, without escaping, so callers must pass fixed text
 * of their own and no part of a request.
 */
export const FAILURE_PAGE = (message: string) =>
  page(`<h1>Authentication failed</h1><p>${message}</p>`);
