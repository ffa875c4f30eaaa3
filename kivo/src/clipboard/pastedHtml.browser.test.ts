/*
 * Turns pasted HTML into Markdown in a browser and compares it with the Markdown that is expected.
 * A case hands HTML, and often the plain text that came with it, to toMarkdown, which normalizes
 * the HTML first and writes Markdown from the result. The first table shows how the text decides
 * what of the HTML counts, the second how differently programs and pages write the same things.
 * The tests below them hold limits: numbering, size, time, line feeds, and HTML that tries to run
 * or load something. Cases share no state, but the last test puts a function on window.
 */
import { describe, expect, test, vi } from 'vitest'
import { HtmlToMarkdown } from './htmlToMarkdown'
import { normalizePastedHtml } from './pastedHtml'

/**
 * The order is fixed: generate gets the cleaned body that normalizePastedHtml returns, not the raw
 * HTML, so a wrong result can come from either half. A new converter for each call keeps one case
 * from leaving anything behind for the next. Without a text, normalizePastedHtml skips followText,
 * so the HTML is not cut down to a selection, and fields, code and line breaks have to be told
 * from the HTML alone.
 */
const toMarkdown = (html: string, text = ''): string =>
  new HtmlToMarkdown().generate(normalizePastedHtml(html, text))

// Each row holds the HTML, the text and the Markdown. The text wins where the two differ: the
// field with value="4" gives 7, because the text has 7 there, and without a text the last row
// falls back to the attribute and the selected option, "For 4 or 6". What lies behind the end of
// the text is dropped, like "five" and "Six", while "folded" stays, although the text lacks it,
// since it lies between parts that were seen. A placeholder is no value: "x" is in the text, yet
// the result ends with "End".
test.each([
  ['<span>02.01.</span><span>Baker</span><b>x</b>', '02.01.\nBakerx', '02.01. Baker**x**'],
  [
    '<p>One.</p><details><summary>Two</summary></details><p>three</p><br class="Apple-interchange-newline">',
    'One.\n',
    'One.',
  ],
  [
    '<p>One <img alt="so" src="http://a.b/c.png"></p><details><summary>Two</summary><p>folded</p></details><details open=""><summary>Three</summary><ul><li>fo<ul><li>five</li></ul></li></ul></details><h2>Six</h2>',
    'One so\n\nTwo\nThree\nfo',
    'One ![so](http://a.b/c.png)\n\nTwo\n\nfolded\n\nThree\n\n- fo',
  ],
  [
    '<p>a</p><details open=""><summary>Who?</summary>Ann, at eight.</details><details open=""><summary>When?</summary>Now.</details>',
    'a\n\nWho?\nAnn, at eight.\nWhen?\nNow.',
    'a\n\nWho?\n\nAnn, at eight.\n\nWhen?\n\nNow.',
  ],
  [
    '<span>ripe </span><img alt="😀" src="http://a.b/c.svg"><span> come</span>',
    'ripe 😀 come',
    'ripe 😀 come',
  ],
  [
    '<p>For <input type="number" value="4"> people</p><p>Size <select><option>2</option><option selected="">6</option><option>8</option></select> cm</p><p>End <input placeholder="x"></p>',
    'For \n7\n people\n\nSize \n8\n cm\n\nEnd \nx\n',
    'For 7 people\n\nSize 8 cm\n\nEnd',
  ],
  ['<p>4,6</p><p>For <input type="number" value="9"></p>', '4,6\n\nFor \n12\n', '4,6\n\nFor 12'],
  ['<p>For <input value="4"> or <select><option>2<option selected>6</select></p>', '', 'For 4 or 6'],
])('of %j, what the page shows of the selection is pasted', (html, text, markdown) => {
  // Blanks and line feeds at both ends do not count here, only what was kept and what was cut.
  // Those inside the result do: the empty line between two paragraphs has to be there exactly. The
  // title of a case is its HTML as JSON, so a row needs no name.
  expect(toMarkdown(html, text).trim()).toBe(markdown)
})

// Many rows hold each other in check, so a rule that is changed for one has to be tried on its
// neighbours. One word of code with `white-space: pre-wrap` stays inline, but code with a line
// feed in it becomes a fenced block, even when its lines are rows of a table. A second numbered
// list directly below another takes `1)` in place of `1.`, as Markdown would otherwise go on
// counting the first; after the paragraph "x" the next list can use `1.` again, and the one with
// start="2" then goes on from it.
describe('what other programs put on the clipboard', () => {
  // Backslashes are doubled in these strings: '60\\*40*30 cm' stands for `60\*40*30 cm`. Only as
  // many signs are escaped as it takes to leave no pair. With the first star escaped, the second
  // has no partner and stays bare; in the same way "(*) and (*)" needs one backslash, not two.
  // Marks that form a pair as somebody would type them, such as `*word*` and `~gone~`, are kept as
  // marks. An expected value with more backslashes than needed is therefore wrong too, even if it
  // would look the same when it is drawn.
  test.each([
    [
      'a word processor',
      `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><meta name=Generator content="Word 15">
<style><!-- p.MsoNormal {margin:0cm} --></style></head><body lang=EN-US style='tab-interval:36.0pt'>
<!--StartFragment--><h2>Minutes <span style='font-weight:normal'>of June</span><o:p></o:p></h2>
<p class=MsoNormal>We met on a <b style='mso-bidi-font-weight:normal'>Monday</b> and
talked a lot.<o:p></o:p></p>
<p class=MsoListParagraphCxSpFirst style='text-indent:-18.0pt;mso-list:l0 level1 lfo1'><![if !supportLists]><span
style='font-family:Symbol'><span style='mso-list:Ignore'>·<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;
</span></span></span><![endif]>First<o:p></o:p></p>
<p class=MsoListParagraphCxSpMiddle style='mso-list:l0 level2 lfo1'><span style='mso-list:Ignore'>1.<span>&nbsp;
</span></span>Nested<o:p></o:p></p>
<p class=MsoListParagraphCxSpLast style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>·<span>&nbsp;
</span></span>Second<o:p></o:p></p>
<p class=MsoNormal><o:p>&nbsp;</o:p></p><!--EndFragment--></body></html>`,
      'Minutes of June\nWe met on a Monday and talked a lot.\n· First\n1. Nested\n· Second\n',
      '## Minutes of June\n\nWe met on a **Monday** and talked a lot.\n\n- First\n  1. Nested\n- Second',
    ],
    [
      'a word processor in the browser',
      `<meta charset='utf-8'><b style="font-weight:normal;" id="docs-internal-guid-1"><p dir="ltr"><span style="font-weight:400">
</span><span style="font-weight:700;font-style:italic">Both</span><span style="font-weight:400"> and </span><span
style="font-weight:700">bo</span><span style="font-weight:700;color:#f00">ld</span><span
style="text-decoration:line-through">gone</span><span style="vertical-align:super">2</span></p><ul><li dir="ltr" aria-level="1"><p dir="ltr"><span>one</span></p></li><ul><li
aria-level="2"><p><span>two</span></p></li></ul></ul></b><br class="Apple-interchange-newline">`,
      '',
      '***Both*** and **bold**~~gone~~<sup>2</sup>\n\n- one\n  - two',
    ],
    [
      'tasks of a word processor in the browser',
      `<ul id="docs-internal-guid-1"><li dir="ltr" role="checkbox" aria-checked="true" aria-level="1"><img src="data:image/png;base64,a" alt="checked"
aria-roledescription="checkbox"><p dir="ltr" role="presentation" style="display:inline"><span>Milk</span></p></li><li role="checkbox" aria-checked="false"
aria-level="1"><img src="data:image/png;base64,b" alt="unchecked"><p dir="ltr"><span>Eggs</span></p></li></ul>`,
      '',
      '- [x] Milk\n- [ ] Eggs',
    ],
    [
      'a text below the list of an item',
      '<ul><li>Colazione<ul><li>pane</li></ul>alle 8</li><li>Pranzo</li></ul>',
      '',
      '- Colazione\n\n  - pane\n\n  alle 8\n- Pranzo',
    ],
    [
      'texts beside the items of a list',
      '<ul>Ingredienti: <b>due</b><li>farina</li>(<i>00</i> o 0)<li>sale</li><li>olio</li>extra</ul>',
      '',
      'Ingredienti: **due**\n\n- farina  \n  (*00* o 0)\n- sale\n- olio  \n  extra',
    ],
    [
      'lines of dashes, and a signature',
      'One<br>---<br>- <b>two</b><br><br>---<br>Bye<br><span>--</span><br><b>Ben</b>',
      '',
      'One  \n\\---  \n\\- **two**\n\n---  \nBye  \n\\--  \n**Ben**',
    ],
    [
      'dates of a quoted mail',
      'Ann:<br>&gt; 15. May<br>&gt; 22. May<br>Y&shy;es',
      '',
      'Ann:  \n> 15\\. May  \n> 22\\. May\n\nY\u00ades',
    ],
    [
      'stars within bold words, and a price at the right edge',
      '<p><b>Soup (L*, 2*3 dl)</b> <i>* tax</i></p><p>Menu 1<span style="float: right;">25 €</span></p>',
      '',
      '**Soup (L\\*, 2\\*3 dl)** *\\* tax*\n\nMenu 1 25 €',
    ],
    [
      'sizes on lines of their own',
      '<p>a 60*40 cm<br>b 90*210 cm</p><p>c *d*<br>~5 bar<br>5~10 l</p>',
      '',
      'a 60\\*40 cm  \nb 90*210 cm\n\nc *d*  \n\\~5 bar  \n5~10 l',
    ],
    [
      'signs that would be marks, and marks',
      '<p>60*40*30 cm</p><p>15 €*, <span>18 €*</span></p><p>(*) and (*)</p><p>5~10 to 15~20</p><p>a *word*, ~gone~</p><p>in __init__.py</p><p>Date: __/__/____</p>',
      '',
      '60\\*40*30 cm\n\n15 €\\*, 18 €*\n\n(\\*) and (*)\n\n5\\~10 to 15~20\n\na *word*, ~gone~\n\nin \\_\\_init__.py\n\nDate: \\_\\_/__/____',
    ],
    [
      'patterns of files',
      '<p>Check src/**/*.ts and test/**/*.ts only.</p><p>Exclude **/dist/** and **/tmp/** too.</p><p>In a/*/test/** and in a/*/spec/** now</p><p>See ~/a/*/b.md and ~/c/*/b.md</p><p>The fix/_tmp_ was /* a */ and /* b */ **here**.</p>',
      '',
      'Check src/\\*\\*/\\*.ts and test/**/*.ts only.\n\nExclude \\*\\*/dist/** and \\**/tmp/** too.\n\nIn a/\\*/test/** and in a/*/spec/** now\n\nSee ~/a/\\*/b.md and ~/c/*/b.md\n\nThe fix/\\_tmp_ was /* a \\*/ and /* b */ **here**.',
    ],
    [
      'names between underscores, and variables',
      `<p>As __dirname and __filename are missing, __proto__ is _old_.</p><p>Call __init__ first; __enter and __exit__ come later.</p><p>Run echo $PATH, then set IFS=$':' or $x = y$.</p><p>Run echo $PATH and grep -c '^\\$' file.</p><p>Set IFS=$'\\n' and PS1='\\w\\$ ' or \${HOME}/bin:\${PATH}.</p>`,
      '',
      `As \\_\\_dirname and \\_\\_filename are missing, \\_\\_proto__ is _old_.\n\nCall \\_\\_init__ first; \\_\\_enter and \\_\\_exit__ come later.\n\nRun echo \\$PATH, then set IFS=$':' or $x = y$.\n\nRun echo \\$PATH and grep -c '^\\\\$' file.\n\nSet IFS=\\$'\\n' and PS1='\\w\\\\$ ' or \\\${HOME}/bin:\${PATH}.`,
    ],
    [
      'signs beside elements',
      '<p>_private <i>x</i> <b>b_</b>, *.log <code>a*b</code> **/dist/** and **50**%, ***all* of it**</p>',
      '',
      '\\_private *x* **b_**, \\*.log `a*b` \\**/dist/** and **50**%, ***all* of it**',
    ],
    [
      'limits, which are no quotes, and folders',
      '<ul><li>&gt; 500 kr: free</li></ul><p>&gt;100 st<br>&gt; 200 st</p><p>&gt; We meet at<br>&gt; 3 pm</p><p>On \\\\nas\\_a, <b>\\\\nas</b></p>',
      '',
      '- \\> 500 kr: free\n\n\\>100 st  \n\\> 200 st\n\n> We meet at  \n> 3 pm\n\nOn \\\\\\nas\\\\_a, **\\\\\\nas**',
    ],
    [
      'two numbered lists, and one that goes on',
      '<ol><li>a</li></ol><div><br></div><ol><li>b</li><li>c</li></ol><p>x</p><ol><li>d</li></ol><ol start="2"><li>e</li></ol>',
      '',
      '1. a\n\n1) b\n2) c\n\nx\n\n1. d\n\n2. e',
    ],
    ['a line of tildes', '<p>Bye<br>~~~~~<br>Ben</p>', '', 'Bye  \n\\~~~~~  \nBen'],
    [
      'prices, formulas, paths and a face',
      '<p>5$-10$ each ^_^ x^2^ a^b^c^d</p><p>$$ - $$$ · Pizza</p><p>so $x$, 度$v$ and $$ a^2 $$</p><p>in C:\\My Coins\\_old, $a\\_b$</p><p>¯\\_(ツ)_/¯ \\\\(</p>',
      '',
      '5\\$-10$ each \\^_^ x^2^ a\\^b\\^c^d\n\n\\$$ - $$$ · Pizza\n\nso $x$, 度$v$ and $$ a^2 $$\n\nin C:\\My Coins\\\\_old, $a\\_b$\n\n¯\\\\\\_(ツ)_/¯ \\\\\\\\(',
    ],
    [
      'code that somebody typed between fences',
      '<div style="white-space: pre-wrap">Why `a &lt;b>`?\n```yaml\n- name: &lt;b&gt;\n  # 1. *x*\n```\nBye</div>',
      '',
      'Why `a <b>`?\n\n```yaml\n- name: <b>\n  # 1. *x*\n```\n\nBye',
    ],
    [
      'paths and names in formats, and names of signs',
      '<p><b>C:\\Temp\\</b> <b>__init__.py</b> <a href="http://a.b/">D:\\</a> &amp;nbsp; &amp; co http://a.bc/?d&amp;amp;e</p>',
      '',
      '**C:\\Temp\\\\** **\\_\\_init__.py** [D:\\\\](http://a.b/) \\&nbsp; & co http://a.bc/?d&amp;e',
    ],
    [
      'a command, a number and a title',
      '<p>Run<br># apt update</p><p># of pages: 20</p><p># Plan</p>',
      '',
      'Run  \n\\# apt update\n\n\\# of pages: 20\n\n# Plan',
    ],
    [
      'a price list with signs',
      '<p>Hall: 45 000 Ft*</p><p>- 10 % off</p><p>+ 500 Ft for <i>cups</i></p><p>* tax</p><ul><li>- 5 %</li></ul><table><tr><td>- 3 %</td><td>1. May</td></tr></table>',
      '',
      'Hall: 45 000 Ft*\n\n\\- 10 % off\n\n\\+ 500 Ft for *cups*\n\n\\* tax\n\n- \\- 5 %\n\n| - 3 % | 1. May |\n| --- | --- |',
    ],
    [
      'a list of dashes that somebody typed',
      '<div>I bring</div><div>- soup</div><div>- bread that<br>is long</div><div>- 3. May</div><div>Ben</div>',
      '',
      'I bring\n\n- soup\n\n- bread that  \nis long\n\n- 3\\. May\n\nBen',
    ],
    [
      'a recipe whose boxes stand in elements of their own',
      '<ul><li><label style="display: flex"><input type="checkbox" checked=""><span>salt</span></label></li><li><div><div><input type="checkbox"></div><div><b>2</b> eggs</div></div></li></ul>',
      '',
      '- [x] salt\n- [ ] **2** eggs',
    ],
    [
      'tasks that were selected from the first letter on',
      '<ul><li><label>a</label></li><li><label><input type="checkbox">b</label></li></ul>',
      'a\nb',
      '- [ ] a\n- [ ] b',
    ],
    [
      'an item above tasks, selected with what stands before it',
      '<p>a</p><ul><li>b</li><li><input type="checkbox">c</li></ul>',
      'a\nb\nc',
      'a\n\n- b\n- [ ] c',
    ],
    [
      'a mail that quotes another one',
      '<p>Yes!</p><div style="overflow-wrap: break-word; line-break: after-white-space;"><div>Shall we meet <b>Monday</b>?</div><ul><li>soup</li></ul></div>',
      '',
      'Yes!\n\nShall we meet **Monday**?\n\n- soup',
    ],
    [
      'a free word processor',
      `<html><head><meta name="generator" content="LibreOffice 7.4 (Linux)"/></head><body><ul>
	<li><p class="western">one</p>
	<ul>
		<li><p class="western">two</p>
	</ul>
	<li><p class="western">three</p>
</ul></body></html>`,
      '',
      '- one\n  - two\n- three',
    ],
    [
      'a table of a free word processor',
      `<html><head><meta name="generator" content="LibreOffice 7.4 (Linux)"/></head><body><p>so<br/>
much</p>
<table>
	<col width="11"/>

	<col width="12"/>

	<col width="11"/>

	<col width="25"/>

	<tr><th><p>
			a</p>
		</th><th></th><th><p>b</p></th><th><p>c</p></th></tr></table></body></html>`,
      'so\nmuch\na\n\nb\nc',
      'so  \nmuch\n\n| a |  | b | c |\n| --- | --- | --- | --- |',
    ],
    [
      'notes of a free word processor',
      `<html><head><meta name="generator" content="LibreOffice 7.4 (Linux)"/></head><body><p>a<a class="sdfootnoteanc" name="sdfootnote1anc" href="#sdfootnote1sym"><sup>1</sup></a> b</p>
<div id="sdfootnote1"><p class="sdfootnote"><a class="sdfootnotesym" name="sdfootnote1sym" href="#sdfootnote1anc">1</a>c</p></div></body></html>`,
      '',
      'a<sup>1</sup> b\n\n1 c',
    ],
    [
      'lists that end at every level',
      `<html><head><meta name="generator" content="LibreOffice 7.4 (Linux)"/></head><body><ul><li><p>one</p></ul>
<ul>
	<ul>
		<li><p>two</p>
	</ul>
</ul>
<ul><ul><ul><li><p>three</p></ul></ul></ul>
<ul><li><p>four</p></ul><ol><li><p>five</p></ol><ul><ul><li><p>six</p></ul></ul></body></html>`,
      '',
      '- one\n  - two\n    - three\n- four\n\n1. five\n   - six',
    ],
    [
      'a spreadsheet',
      `<html><body link=blue><table border=0 width=192 style='border-collapse:collapse'><!--StartFragment--><col width=64 span=3>
<tr height=20><td colspan=2 class=xl65>Sales</td><td align=right>Sum</td></tr>
<tr><td rowspan=2>North</td><td>a|b</td><td align=right>12</td></tr><tr><td>c<br>d</td><td>3</td></tr>
<!--EndFragment--></table></body></html>`,
      'Sales\t\tSum\nNorth\ta|b\t12\n\tc d\t3\n',
      '| Sales |  | Sum |\n| --- | --- | ---: |\n| North | a\\|b | 12 |\n|  | c<br/>d | 3 |',
    ],
    [
      'an alignment named like what every object has',
      '<table><tr><th align="constructor">a</th></tr><tr><td>b</td></tr></table>',
      '',
      '| a |\n| --- |\n| b |',
    ],
    [
      'one cell of a spreadsheet',
      '<table><tr><td style="height:15pt">12 %</td></tr></table>',
      '12 %',
      '12 %',
    ],
    [
      'a newsletter',
      `<table role="presentation"><tr><td><h1>News</h1></td></tr><tr><td><table><tr><td>Left</td><td><p>Right</p></td></tr></table></td></tr></table>`,
      '',
      '# News\n\n| Left | Right |\n| --- | --- |',
    ],
    [
      'comments that a table sets in',
      '<table><tr><td><table><tr><td></td><td><p>a</p><p>b</p></td></tr></table></td></tr><tr><td>c</td></tr></table>',
      '',
      'a\n\nb\n\nc',
    ],
    [
      'the sign behind a heading that leads to it',
      '<h2>Logs<a href="http://a.b/#logs" title="Permanent link">¶</a></h2><p>see <a href="#a">↑</a></p>',
      '',
      '## Logs\n\nsee [↑](#a)',
    ],
    [
      'headings in links and cells',
      '<a href="b"><div><h3>One</h3></div></a><a href="c"><h3>Two</h3><p>more</p></a><table><tr><td><h1>a</h1></td><td>b</td></tr></table>',
      '',
      '### [One](b)\n\n[Two more](c)\n\n| a | b |\n| --- | --- |',
    ],
    [
      'a mail',
      '<div dir="ltr"><div>Hello,</div><div><br></div><div>see <a href="http://a.b/c">http://a.b/c</a></div></div><blockquote class="quote"><div>Old</div></blockquote>',
      '',
      'Hello,\n\nsee http://a.b/c\n\n> Old',
    ],
    [
      'a mail of plain text',
      `<div style="font-family: monospace"><pre wrap="" class="moz-quote-pre">Hello,

see <a href="http://a.b/c">http://a.b/c</a>
today:

  - one
  - two

</pre><blockquote type="cite"><pre wrap="" class="moz-quote-pre">Old
words
</pre></blockquote><pre wrap="" class="moz-quote-pre">
Bye
<div>--
Ben
</div></pre></div>`,
      '',
      'Hello,\n\nsee http://a.b/c\ntoday:\n\n  - one\n  - two\n\n> Old\n> words\n\nBye\n\n--\nBen',
    ],
    [
      'a code editor',
      '<pre style="background:#2b2b2b;font-family:monospace">if (a &lt; b) {<br>  <span style="color:#cc7832">return </span>a<br>}<br></pre>',
      'if (a < b) {\n  return a\n}\n',
      '```\nif (a < b) {\n  return a\n}\n```',
    ],
    [
      'an editor that keeps blanks by style',
      '<div style="white-space: pre"><div><span>if (a) {</span></div><br><div>&nbsp; <span>b</span></div><div>}</div></div>',
      '',
      '```\nif (a) {\n\n  b\n}\n```',
    ],
    [
      'a part of a block of code',
      `<span style="white-space: pre">def</span><span style="white-space: pre"> a():
    </span><span style="white-space: pre"># b</span><span style="white-space: pre">

    c</span>`,
      'def a():\n    # b\n\n    c',
      '```\ndef a():\n    # b\n\n    c\n```',
    ],
    [
      'a part of code whose lines are rows of a grid',
      '<span style="white-space: pre">a:</span><span style="white-space: pre">  b</span>',
      'a:\n  b',
      '```\na:\n  b\n```',
    ],
    [
      'code that is wrapped, and a word of it',
      `<p style="white-space: pre-wrap">See <code>a</code>:</p><div><span style="font-family: Menlo, monospace; white-space: pre-wrap">a:
  b</span></div>`,
      '',
      'See `a`:\n\n```\na:\n  b\n```',
    ],
    [
      'a text in the letters of a typewriter',
      '<h1><span style="font-family: Courier, monospace; white-space: pre-wrap">a</span></h1><p><span style="font-family: Courier, monospace; white-space: pre-wrap">b</span></p>',
      '',
      '# a\n\nb',
    ],
    [
      'blocks of code with their languages and buttons',
      `<pre style="white-space: normal"><div>js</div><div><code class="language-js" style="white-space: pre"><span>a
</span>  b</code></div></pre><pre class="language-css"><div>x.css</div><div><button>Copy</button></div><div><code>c
d</code></div></pre>`,
      '',
      '```js\na\n  b\n```\n\nx.css\n\n```css\nc\nd\n```',
    ],
    [
      'a file whose lines are elements',
      `<div><div style="white-space: pre">a {</div></div><div><div style="white-space: pre"></div></div>
<div><div style="white-space: pre">  <b>b</b>: c</div></div><div><div style="white-space: pre">}</div></div>`,
      '',
      '```\na {\n\n  b: c\n}\n```',
    ],
    [
      'a file in a table, with the numbers of its lines',
      `<table><tr><td>9</td><td style="white-space: pre">a {</td></tr>
<tr><td>10</td><td style="white-space: pre">\n</td></tr><tr><td>11</td><td style="white-space: pre">\tb</td></tr></table>
<table><tr><td>1</td></tr><tr><td>2</td></tr></table>`,
      '',
      '```\na {\n\n\tb\n```\n\n| 1 |\n| --- |\n| 2 |',
    ],
    [
      'words of code that keep their blanks',
      `<ul><li><code style="white-space: pre-wrap">a</code></li><li><code style="white-space: pre-wrap">b</code></li></ul>
<table><tr><td>1</td><td><code style="white-space: pre-wrap">c</code></td></tr><tr><td>2</td><td><code style="white-space: pre-wrap">d</code></td></tr></table>`,
      '',
      '- `a`\n- `b`\n\n| 1 | `c` |\n| --- | --- |\n| 2 | `d` |',
    ],
    [
      'lines of code in a table, and a word of the last',
      `<table><tr><td><code style="white-space: pre-wrap">a {
</code></td></tr><tr><td><code style="white-space: pre-wrap">  b</code></td></tr></table>`,
      '',
      '```\na {\n  b\n```',
    ],
    [
      'a file in a table from a browser that copies no styles',
      `<table><tr>
  <td class="lines-code"><code>a {
</code></td></tr><tr><td class="lines-code"><code>
</code></td></tr><tr><td class="lines-code"><code>  <b>b</b>
</code></td></tr></table><p>or</p><table><tr><td class="blob-code">
  <span class="blob-code-inner">c</span>
</td></tr><tr><td class="blob-code">d</td></tr></table>`,
      'a {\n\n  b\n\nor\n\nc\nd',
      '```\na {\n\n  b\n```\n\nor\n\n```\nc\nd\n```',
    ],
    [
      'the source of a page',
      '<table><tr><td class="line-content"><span class="html-tag">&lt;p&gt;</span></td></tr><tr><td class="line-content">  a</td></tr></table>',
      '<p>\n  a\n',
      '```\n<p>\n  a\n```',
    ],
    [
      'lines that only a style makes',
      `<a href="b"><span style="display: block">One</span><span style="display: block">two</span></a><p><b style="display: block">c</b>d</p>
<div style="display: flex;"><span>e</span><span>f</span></div>`,
      '',
      '[One two](b)\n\n**c**\n\nd\n\ne f',
    ],
    [
      'a cell below the title of its table',
      '<table><caption>a</caption><tr><td>b</td></tr></table>',
      '',
      'a\n\nb',
    ],
    [
      'a post that shows its line feeds',
      `<span style="white-space: pre-wrap">Hello,

- one
  - two

See </span><a href="b" style="white-space: pre-wrap">this</a><b style="white-space-collapse: preserve">
now.

Or</b><span style="white-space: pre-wrap"> later.
Bye</span>`,
      '',
      'Hello,\n\n- one\n  - two\n\nSee [this](b)\n**now.**\n\n**Or** later.\nBye',
    ],
    [
      'a post from a browser that copies no styles',
      '<div>Hello,\n\n- one\n- two\n\nSee <a href="b">this</a>\nor <b>that</b>\nthere.</div>',
      'Hello,\n\n- one\n- two\n\nSee this\nor that there.',
      'Hello,\n\n- one\n- two\n\nSee [this](b)\nor **that** there.',
    ],
    [
      'formats that touch a word',
      '<p><b>Note:</b>text<i>(s)</i>, <b>“a”</b>b, <b><span>c.</span></b>d, <b><a href="e">f</a></b>g</p>',
      '',
      '**Note**:text(*s)*, **“a**”b, **c**.d, [f](e)g',
    ],
    [
      'code whose lines are elements',
      '<pre><code class="language-js"><span style="display: block">a</span><span style="display: block">  b</span></code></pre><pre><div>c</div><div>d</div></pre><pre><code style="display: grid"><span>e</span><span>f</span></code></pre>',
      '',
      '```js\na\n  b\n```\n\n```\nc\nd\n```\n\n```\ne\nf\n```',
    ],
    [
      'code out of an item, with the start of the next',
      '<ol><li><div class="highlight-source-js"><pre>a\n</pre></div></li><li></li></ol><br>',
      'a\n',
      '```js\na\n```',
    ],
    ['an item out of another', '<ul><li><ul><li>a</li></ul></li></ul><br>', 'a\n', '- a'],
    ['and the next one', '<ul><li><ul><li>a</li></ul></li><li>b</li></ul>', 'a\nb', '- a\n- b'],
    [
      'code in tables',
      '<table><tr><td><pre>1\n2</pre></td><td><pre>a\n  b</pre></td></tr></table><table><tr><td>c</td><td>d</td></tr><tr><td><pre>e\n  f</pre></td></tr></table>',
      '',
      '```\n1\n2\n```\n\n```\na\n  b\n```\n\n| c | d |\n| --- | --- |\n| `e`<br/>`  f` |  |',
    ],
    [
      'numbers of several levels',
      `<p style="mso-list:l0 level1"><span style="mso-list:Ignore">2.</span>a</p><p style="mso-list:l0 level2"><span
        style="mso-list:Ignore">2.1.</span>b</p><ol><li>c<ol start="3"><li>d</li></ol></li></ol>`,
      '',
      '2. a\n   1. b\n\n1) c\n\n   3. d',
    ],
    [
      'empty lines between, in and around blocks',
      '<p>a</p><br><p>b</p><br><br><ul><li><p>c</p><p>d</p></li></ul><blockquote><p>e</p><p>f</p></blockquote>',
      '',
      'a\n\nb\n\n- c\n\n  d\n\n> e\n>\n> f',
    ],
    [
      'formulas without their source',
      `<p>so <math><mover><mi>y</mi><mo>¯</mo></mover><mo>=</mo><mover><mi>β</mi><mo>\u0302</mo></mover><msub><mi>x</mi><mn>1</mn></msub><mo>=</mo><mfrac><mn>1</mn><mi>n</mi></mfrac></math></p>
<math display="block"><munderover><mo>∑</mo><mi>i</mi><mi>n</mi></munderover><msup><mrow><mi>a</mi><mi>b</mi></mrow><mn>2</mn></msup></math>`,
      '',
      'so $\\bar{y}=\\hat{β}x_{1}=\\frac{1}{n}$\n\n$$\n∑_{i}^{n}{ab}^{2}\n$$',
    ],
    ['formats around line breaks', '<p><b>a<br><br>b<br></b>c</p>', '', '**a**\n\n**b**  \nc'],
    [
      'formats and links in code',
      '<p><code><b>git</b> <i>add</i></code>, <code>Map&lt;<a href="k">Key</a>&gt;</code></p>',
      '',
      '`git add`, `Map<`[`Key`](k)`>`',
    ],
    ['a link behind an exclamation', '<p>Look!<a href="b">here</a></p>', '', 'Look\\![here](b)'],
    [
      'a loose list of tasks',
      '<ul><li><p><input type="checkbox" checked> a</p></li><li><p><input type="checkbox"> b\nc</p></li></ul>',
      '',
      '- [x] a\n\n- [ ] b\n  c',
    ],
    [
      'a web page',
      `<h2>Use of <code>List&lt;T&gt;</code>
<a href="#use"></a><br>and <i>more</i></h2><p>Write <b>&lt;div&gt;</b> or
<a href="https://a.b/x_(y)" title="A &quot;b&quot;"><span>x</span></a><sup class="ref" style="top:0">2</sup>.</p>
<div class="highlight highlight-source-js"><pre><span>let</span> a

a++</pre></div><ul><li class="task"><input type="checkbox" checked disabled> done</li><li><input type="checkbox"><p>open</p></li></ul><hr><ol start="3"><li>c</li></ol>`,
      '',
      '## Use of `List<T>` and *more*\n\nWrite **\\<div>** or [x](https://a.b/x_(y) "A \\"b\\"")<sup>2</sup>.\n\n```js\nlet a\n\na++\n```\n\n- [x] done\n- [ ] open\n\n---\n\n3. c',
    ],
    [
      'a page with formulas',
      '<p>So <span class="katex"><span class="katex-mathml"><math><semantics><mi>x</mi><annotation encoding="application/x-tex">a&lt;b</annotation></semantics></math></span><span class="katex-html" aria-hidden="true">x</span></span></p>',
      '',
      'So $a<b$',
    ],
    [
      'an export of ours',
      '<p>So <span class="katex" aria-label="\\frac{a}{b}"><span class="katex-html" aria-hidden="true">ba</span></span></p><span class="katex-display"><span class="katex" aria-label="x^2"><span class="katex-html" aria-hidden="true">x2</span></span></span>',
      '',
      'So $\\frac{a}{b}$\n\n$$\nx^2\n$$',
    ],
  ])('%s', (_, html, text, markdown) => {
    // Nothing is trimmed here, so one line feed too many at the end fails a row. The formulas
    // without a source show how toTex works: `¯` above y is found among the accents and gives
    // `\bar{y}`; the base of the power has two children and gets braces, `{ab}^{2}`; the sum sign
    // has none and stays bare, `∑_{i}^{n}`. With display="block" the formula stands between `$$`
    // on lines of their own. Where the page has an annotation, that wins over the drawn letters:
    // the result is `a<b`, although the MathML shows x.
    expect(toMarkdown(html, text)).toBe(markdown)
  })
})

// Both halves are about what the HTML leaves unsaid: the number of an item that has none of its
// own, and the cells that a short row lacks.
test('items are numbered as they are shown, and a ragged table does not fill up with empty cells', () => {
  // A value on an item sets the count for those behind it as well: the second item has none and
  // becomes 4, one more than the 3 above it.
  expect(toMarkdown('<ol><li value="3">a</li><li>b</li></ol>')).toBe('3. a\n4. b')
  // The empty item is left out of the Markdown but still uses up its number, as it does on the
  // page: it would be 2, so "a" is 3 and "b" is 4. Items have to be counted before the empty ones
  // are dropped; the other way round, the list would begin with 2.
  expect(toMarkdown('<ol start=2><li></li><li>a</li><li>b</li></ol>')).toBe('3. a\n4. b')
  // One row of 1000 cells makes the table 1000 columns wide, while each of the rows that follow
  // has a single cell.
  const row = `<tr>${'<td>a</td>'.repeat(1000)}</tr>`
  // Filled up to the full width, the 1000 short rows would need 999 empty cells each, 999,000 in
  // all. The size would grow with rows times columns, although the HTML itself grows only with
  // their sum.
  const markdown = toMarkdown(`<table>${row}${'<tr><td>b</td></tr>'.repeat(1000)}</table>`)
  // Only the length is checked, not the form. The limit is tight: written like the small tables
  // above, the wide row takes 4 characters a cell and the line of dashes 6, which with the closing
  // bars is 4,001 + 6,001 = 10,002 characters before any short row is added.
  expect(markdown.length).toBeLessThan(10_000)
})

// Conversion is synchronous, so the page can do nothing else until it returns. A step whose cost
// grows with the square of the lines goes unnoticed in the small cases above and shows only here.
test('code of many lines does not hold up the window', () => {
  // Each line is an element with a span and two texts in it, so there are 120,000 nodes to walk
  // through. The text of a line has 44 characters, which makes about 1.3 million in all. There is
  // no line feed between the elements: the lines come from the blocks alone. Comparing every line
  // with every other would take some 900 million steps.
  const lines = '<div><span>const</span> a = "some forty letters for each line"</div>'.repeat(30_000)
  // The clock starts after the long string is built, so repeat does not count. Parsing,
  // normalizing and writing the Markdown do.
  const start = performance.now()
  // The pattern has no m flag, so `^` is the start of the whole result: the fence has to come
  // first, without a language, and the first line of code directly below it. This makes sure that
  // the time was spent on the path for code and not on 30,000 paragraphs. Only the style of the
  // outer element says that this is code.
  expect(toMarkdown(`<div style="white-space: pre">${lines}</div>`)).toMatch(/^```\nconst a/)
  // For 30,000 lines this allows half a millisecond each. It is a bound for how the time grows,
  // not a measure of speed, and leaves room for slow machines.
  expect(performance.now() - start).toBeLessThan(15_000)
})

// In HTML a line feed is normally shown as a blank, unless a style keeps it, and some browsers
// copy no styles. Then only the text can tell which line feeds were shown as such.
test('only line feeds that were seen break lines', () => {
  // The HTML has a line feed on both sides of "two". The text has one before it, which is kept,
  // and a blank behind it, so the second line feed becomes a blank. Taking all of them or none
  // would fail either way.
  expect(toMarkdown('<p>one\ntwo\nthree</p>', 'one\ntwo three')).toBe('one\ntwo three')
})

// Two things are watched while the HTML is converted, calls of a function and entries for loaded
// resources, and the Markdown is searched afterwards for what should not have come through.
test('nothing in pasted HTML runs or is loaded', async () => {
  // Every piece of code in the HTML below calls this one function, so a single check covers all of
  // them.
  const run = vi.fn()
  // Inline handlers and scripts look names up on window, and the script in the frame reaches it
  // through parent. Were the function only a local constant, their calls would end in an error,
  // the mock would stay uncalled, and the test would pass even if the code had run.
  Object.assign(window, { run })
  // Each part tries another way: a handler for a failed image, one for a loaded drawing, a link
  // with code as its address, a frame with a document of its own, and a plain script. The style is
  // there for its text, which must not end up among the words. The time in the address of the
  // image makes it new on each run, so that it cannot come from a cache.
  const html = `<img src="/no-such-image-${Date.now()}" onerror="run()"><svg onload="run()"></svg><a href="javascript:run()">a</a>
    <iframe srcdoc="<script>parent.run()</script>"></iframe><script>run()</script><style>body { display: none }</style>`
  // The list covers the whole page, with everything that was loaded for the tests themselves, so
  // only the difference says something. It has to be counted before the conversion, because a
  // request could start as soon as the HTML is parsed.
  const before = performance.getEntriesByType('resource').length
  // The result is kept for the last check, but this call is also the moment at which something
  // could start to run or load.
  const markdown = toMarkdown(html)
  // Images load and report errors only after the running code has returned. Without this pause
  // both checks below would come too early to see a request or a call of onerror, and would pass
  // in any case.
  await new Promise((resolve) => setTimeout(resolve, 200))
  // The link is never clicked, so its code could not show up here; the search in the Markdown
  // below covers it.
  expect(run).not.toHaveBeenCalled()
  // The number has to be exactly the same, so nothing else in this page may load during the pause.
  // A request that fails would count too, which is why the image does not need to exist.
  expect(performance.getEntriesByType('resource').length).toBe(before)
  // "script" would betray the address of the link or the source of the frame, and "display" the
  // rule of the style. normalizePastedHtml removes style and script elements with their content
  // before anything reads the text; otherwise their source would be pasted as words. The "a" of
  // the link may stay, as it is plain text.
  expect(markdown).not.toMatch(/javascript|script|display/)
})
