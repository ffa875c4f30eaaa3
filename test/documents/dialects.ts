/** Documents as people write them for other programs, each with syntax that this editor reads as something else. */
export const DIALECTS: Readonly<Record<string, string>> = {
  Hugo: `+++
title = 'By the sea'
+++
We went down to the shore.
{{< figure
  src="sea.jpg"
  alt="Waves"
>}}

{{% notice tip %}}
   Bring a coat,
   and a hat.
{{% /notice %}}

{{< highlight python >}}
   def wave(height):
       return height * 2

   print(wave(3))
{{< /highlight >}}


Tide
:   the sea that comes
    and goes

    twice a day

:   also a verb
`,
  Jekyll: `---
layout: post
date created: Monday
---
* contents
{:toc}

## Sails
{: .no_toc #sails}

> Red sky at night
{: .note}

{% highlight ruby %}
  def sail
    hoist
  end
{% endhighlight %}

{% include note.html
   text="> not a quote"
%}

1. mast
1. boom
1. rudder
{: .parts}
`,
  Pandoc: `% Waves
% A. Writer

$$
y = a \\sin x
$$ {#eq-one}

As the first formula says.

$$
z = y^2
$$ {#eq-two}

  Right     Left     Default
-------     ------   ----------
     12     12            12
    123     123          123

Table: Three columns

::: {.column width="40%"}
* a point
* another
:::

| The moon
|   over the water

(@) First example
(@) Second example

Some text[^1] with a note.

[^1]: It has two lines
    and ends here.
`,
  MkDocs: `# Guide

!!! note "Mind"
    The first step
    is the hardest.

    *   a list in it

=== "Linux"

    \`\`\` sh
    make all
    \`\`\`

=== "Elsewhere"

    Nothing to do.

-   Fruit
    -   apples
    -   pears

        that are ripe

-   Bread

1.  Mix.
2.  Wait for
an hour.
3.  Bake.

|Name|Price|
|-|-:|
|Apple|1|
|Bread \\| bun|23|

--8<-- "footer.md"
`,
  VitePress: `---
outline: deep
---

<script setup>
import Chart from './chart.vue'
</script>

# Reference {#ref}

::: warning
- one thing
- another
:::

<Chart
  :data="rows"
  title="Sales"
/>

::: code-group
\`\`\`ts {2} [config.ts]
export default {
  port: 80,
}
\`\`\`
:::

[[toc]]

<<< @/snippets/start.ts#main{2}

## Next ##
Text right below.   
A second line.
***
Another part
============
`,
  wiki: `---
tags: [sea, "two words"]
aliases:
    - Ocean
---   
Links to [[Other page|another]] and ![[picture.png]].
#tag #another-tag

- [ ] buy bread
- [x] write a letter
    - [ ] find the stamp
+ a plus
+ and one more

Term one:: a field
Term two:: another ^block-id

%% a comment
- with a list %%

> [!info]- Folded
> The text of it
lazily goes on

---
	code with a tab
\tand one more
`,
  README: `<h1 align="center">
  <img src="logo.svg" width="80"><br>
  Tidewater
</h1>

[![build](https://ci.example/b.svg)](https://ci.example) [![npm](https://n.example/v.svg)][npm]

<!-- START toc -->
**Table of Contents**

- [Install](#install)
	- [From source](#from-source)
	- [With a package](#with-a-package)
- [Usage](#usage)
	- [Options](#options)
		- [\`--quiet\`](#--quiet)
		- [\`--depth <n>\`](#--depth-n)
- [FAQ](#faq)
<!-- END toc -->

Install
-------

1) Get the source:
   \`\`\`sh
   git clone https://code.example/tide.git
   \`\`\`
2) Build it.

    Needs a compiler:

        cc --version

3) Run \`make install\`
   as the administrator.

<details>
<summary>On other systems</summary>

* one way
* another way

</details>

### Usage ###

| Option | What it does
|---|---
| \`--quiet\` | says nothing
| \`--depth\` | how far it looks, \`a|b\`

+ **Fast**: no waiting\\
  at all
+ **Small**

  Only 3 kB.
+ *Simple*


9. nine
10. ten
    and more
11. eleven

    - deep
    - deeper

* * *
Made by [Ann][ann] & friends.  
See the [licence](LICENSE "MIT").

[ann]: https://ann.example
[npm]:
  https://npm.example
  'the package'
`,
  thesis: `---
title: On waves
author:
- A. Writer
bibliography: refs.bib
...

\\newpage

# Introduction {#sec:intro .unnumbered}

Waves are old [@smith1999, pp. 3-4; see also @doe2001].[^long]

Wave

:   A moving ridge
    of water.

    Seen from afar.

Trough
  ~ The low part
  ~ Of a wave

[^long]: The first paragraph of the note.

    The second one, with code:

        x <- 1

    - and a list
    - of two

i. roman
ii. numbers
iii. here
    with a second line

(a) letters
(b) in brackets

#. counted
#. by itself

+---------+--------+
| Wave    | Height |
+=========+========+
| small   | 1 m    |
|         |        |
| - list  |        |
+---------+--------+

: Heights of waves {#tbl:heights}

-------------------------------------------
 Centered   Default        Right
  Header    Aligned      Aligned
----------- ---------- ---------
   First    row             12.0

  Second    row              5.0
-------------------------------------------

\\begin{equation}
  e = mc^2
\\end{equation}

\`\`\`{.haskell .numberLines startFrom="10"}
wave = sin
\`\`\`

As @fig:one shows, H~2~O and x^2^ matter.

![A wave](wave.png){#fig:one width=50%}

\`\`\`{=latex}
\\appendix
\`\`\`

References
==========

::: {#refs}
:::
`,
  outliner: `title:: Harbour
tags:: sea, town

- TODO Write to [[Ann]]
  id:: 64a1-22
	- the first point
	  collapsed:: true
		- deeper #tag
		- {{query (and [[sea]] [[town]])}}
	- DONE the second point
	  :LOGBOOK:
	  CLOCK: [2024-01-01]
	  :END:
- \`\`\`js
  let tide = 1
  	indented
  \`\`\`
- | a | b |
  |--|--|
  | 1 | 2 |
- #+BEGIN_NOTE
  Mind the gap
  #+END_NOTE
- > a quote
  goes on
-
- last one

{{#if user}}
    Hello {{ user }}
{{/if}}
<<toc>>
{{TOC}}
= Old heading =
* a
** b

----
{| class="wikitable"
|-
| cell || cell
|}

1. one
	1. one a
	2. one b
2. two
	- [ ] task
	- [x] done

	text in two
3. three
`,
  Quarto: `---
title: "Tides"
format:
  html:
    toc: true
---

\`\`\`{r}
#| label: fig-tide
#| echo: false
plot(tide)
\`\`\`

:::: {.columns}
::: {.column}
Left
:::
::: {.column}
- Right
:::
::::

{{< include _part.qmd >}}

:::{note}
:class: dropdown
A note
  set in
:::

{% raw %}
  {{ not a template }}
{% endraw %}

{%- for post in posts -%}
- [{{ post.title }}]({{ post.url }})
{%- endfor -%}

import Chart from './chart.js'
export const meta = {
  title: 'Tides'
}

<Tabs>
  <TabItem value="a">
    Text in a tab
  </TabItem>
</Tabs>

$
\\begin{aligned}
a &= b \\\\
  &= c
\\end{aligned}
$ (eq-tide)

(target)=
## Section

\`\`\`{math}
:label: e
x
\`\`\`

* item
{: .cls}
* next

[[_TOC_]]

~~~
code
~~~
> [!NOTE]
> A note
> - with a list
>   that goes on
`,
}
