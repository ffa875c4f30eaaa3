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
}
