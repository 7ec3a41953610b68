// The one template of every page. Screens put their markup into <main>.
import { html } from '../../toolkit/rules/html.ts'

export const pageTemplate = (name: string) =>
  html`<!doctype html>
<html lang="en-GB">
<head>
<meta charset="utf-8">
<title>Nivra</title>
<link rel="stylesheet" href="/look.css">
<script type="module" src="/every-screen.js"></script>
<script type="module" src="/${name}.js"></script>
</head>
<body data-screen="${name}"><main class="page" id="page"></main></body>
</html>`.text
