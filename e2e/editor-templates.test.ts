/*
 * Drives the template editor in a browser page and checks what it stores. openTemplates opens the
 * page, waits for the first chip and hands out locators and actions that share that page. The
 * tests that rewrite the template call clear first, because it starts with text; then they send
 * key strings and compare the stored text or the page with the expected result. Where the result
 * may lag behind the keys, they poll.
 */
import { describe, expect, it } from 'vitest'
import { setUpEditorTests } from './support/editor-tests.ts'

const open = setUpEditorTests()

async function openTemplates() {
  const opened = await open('', { showTemplates: true })
  const { page } = opened
  const region = (name: string) => page.getByRole('region', { name, exact: true })
  const template = region('Template').locator('.ProseMirror')
  await template.locator('.custom-variable-node').waitFor()

  return {
    page,
    region,
    template,
    // type is called on opened, and change and paste are bound to it, so that all three keep their
    // this.
    type: (keys: string) => opened.type(keys),
    change: opened.change.bind(opened),
    paste: opened.paste.bind(opened),
    button: (name: string) => page.getByRole('button', { name, exact: true }),
    stored: async () => (await region('Stored text').locator('output').textContent())!,
    // Needs the opening text: the click looks for 'Account executive', so a second call after the
    // text is gone would find nothing to click.
    async clear() {
      await template.getByText('Account executive').click()
      await opened.type('{Control+a}{Backspace}')
    }
  }
}

describe('templates', () => {
  it('are written with menus and chips, and read back the same', async () => {
    const { page, template, type, button, stored, clear, change } = await openTemplates()
    await clear()
    await type('Hi {')
    // The third option shows that the menu is filled; an earlier ArrowDown could find no list to
    // move in.
    await page.getByRole('option').nth(2).waitFor()
    await type('{ArrowDown}{Enter} {{nobody | fallback: "you"}} {{!#a: Greet}} {{*place}}.')
    // An unknown name becomes 'Invalid variable', an instruction shows just its words, and
    // {{*place}} stays as typed.
    expect(await template.textContent()).toBe('Hi {{company}} Invalid variable Greet {{*place}}.')

    await template.getByTitle('Invalid variable: {{nobody}}').click()
    await page.getByRole('listbox').waitFor()
    // Enter takes the suggested name, and the stored text shows that the fallback "you" outlives
    // the exchange.
    await type('{Enter}!')

    await template.getByText('Greet').click()
    await page.locator('textarea:focus').waitFor()
    // Enter breaks the line inside the textarea, so Control+Enter has to close it.
    await type('Name {{company}}{Enter}warmly')
    await type('{Control+Enter}')

    await template.getByText('place').hover()
    await page.getByRole('tooltip').getByText('Not an AI variable').waitFor()
    await template.getByText('place').click()
    await page.locator('textarea:focus').waitFor()
    // Tab closes the textarea too. The typed tag must be stored as escaped text, and '?' shows
    // that the caret stands right behind the replaced chip.
    await type('<b>Oslo{Tab}?')

    const written =
      '<p>Hi <span data-type="variable">{{account.name}}</span> <span data-type="variable" data-fallback="you">{{first_name | fallback: "you"}}</span>! ' +
      '<span data-type="customVariable">{{!#a: Name {{company}}\nwarmly}}</span> &lt;b&gt;Oslo?.</p>'
    await expect.poll(stored).toBe(written)
    await button('Read the stored text back').click()
    expect(await stored()).toBe(written)

    await change({ readOnly: true })
    await template.getByText('warmly').click()
    expect(await page.locator('textarea').count()).toBe(0)
  })

  it('hold conditionals, whose branches the cursor walks and the keys do not break', async () => {
    const { page, template, type, button, stored, clear } = await openTemplates()
    // Texts come in document order, and an outer branch includes the text of those nested in it.
    // Zero-width spaces are stripped, since the editor keeps some at the edges.
    const branches = () =>
      template
        .locator('.conditional-branch-node > [data-node-view-content]')
        .allTextContents()
        .then((texts) => texts.map((text) => text.replaceAll('\u200B', '')))
    await clear()
    await type('Dear /if')
    await page.getByRole('option', { name: 'Block conditional' }).waitFor()
    await type('{Enter}{Backspace}yes')
    await expect.poll(branches).toEqual(['yes', ''])
    // Two steps right lead from 'yes' into the empty second branch; the Delete and Backspace on
    // the way must leave both branches standing.
    await type('{ArrowRight}{Delete}{ArrowRight}{Backspace}no')
    await expect.poll(branches).toEqual(['yes', 'no'])
    await type('{ArrowRight}{ArrowRight}, bye')
    await expect.poll(stored).toMatch(/no\u200B<\/span><\/span>, bye<\/p>$/)

    // Of ten Backspaces ', bye' uses five and 'no' two. The three left over must neither remove
    // the conditional nor reach 'yes'.
    await type(`${'{Backspace}'.repeat(9)}{Backspace}never`)
    await expect.poll(branches).toEqual(['yes', 'never'])
    await template.click({ position: { x: 600, y: 28 } })
    await type(', bye')

    await button('If Set condition').click()
    await page.getByLabel('Field').fill('plan')
    await page.getByLabel('Value').fill('Team')
    await page.getByLabel('Then').fill('at {{industry}}')
    await button('Save').click()
    await button('If plan is Team').waitFor()
    expect(await branches()).toEqual(['at {{industry}}', 'never'])

    await template.click({ position: { x: 680, y: 28 } })
    await type('{Enter}/b')
    await page.getByRole('option', { name: 'Block conditional' }).waitFor()
    await type('{Enter}outer /c')
    await page.getByRole('option', { name: 'Inline conditional' }).click()
    await type('inner')
    // The outer branch repeats 'inner' because it contains it; the two empty texts are the second
    // branches of the inner and then the outer conditional.
    await expect.poll(branches).toEqual(['at {{industry}}', 'never', expect.stringMatching(/^outer If.*inner/), 'inner', '', ''])
    expect(await template.locator('[data-colour="teal"]').count()).toBe(3)

    await button('If plan is Team').click()
    await button('Delete').click()
    await expect.poll(stored).toMatch(/^<p>Dear , bye<\/p>/)
  })

  it('keep a conditional whole, whatever is pasted, copied or composed in it', async () => {
    const { page, type, paste, stored, clear } = await openTemplates()
    // Turns spans into brackets, so a conditional with 'a' in its first branch reads [[a][]].
    const outline = async () =>
      (await stored())
        .replace(/<span.*?>/g, '[')
        .replaceAll('</span>', ']')
        .replaceAll('\u200B', '')
    await clear()
    await type('/c')
    await page.getByRole('option', { name: 'Inline conditional' }).click()
    await type('---')
    // A branch takes no blocks: paragraph and list item become lines parted by a break, and '---'
    // must not turn into a rule.
    await paste('<p>one</p><ul><li><b>two</b></li></ul>')
    await expect.poll(outline).toBe('<p>[[---one<br><strong>two</strong>][]]</p>')

    await type(`${'{Shift+ArrowLeft}'.repeat(3)}{Control+c}{ArrowRight}${'{ArrowRight}'.repeat(4)}{Control+v}`)
    await expect.poll(outline).toBe('<p>[[---one<br><strong>two</strong>][]]<strong>two</strong></p>')

    // Three steps cross 'two' and the fourth goes into the conditional. The Backspace leaves the
    // second branch without even a filler character, and the composition must still land there.
    await type(`${'{ArrowLeft}'.repeat(4)}{Shift+ArrowLeft}{Backspace}`)
    await expect.poll(stored).toContain('else-branch"></span>')
    const inputMethod = await page.context().newCDPSession(page)
    for (const text of ['k', 'か']) await inputMethod.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
    await inputMethod.send('Input.insertText', { text: '漢' })
    await expect.poll(outline).toContain('漢]]')

    await type('{Control+a}{Backspace}a /c')
    await page.getByRole('option', { name: 'Inline conditional' }).click()
    // The selection starts outside the conditional and ends inside it. Its copy must arrive as a
    // complete conditional with an empty second branch.
    await type('yes{Shift+Home}{Control+c}{ArrowRight}{Control+v}')
    await expect.poll(outline).toBe('<p>a [[yesa [[yes][]]][]]</p>')
    await type('{Home}{Delete}{Delete}{End}!{Home}?')
    await expect.poll(outline).toBe('<p>?[[yesa [[yes][]]][]]!</p>')
  })

  it('come with fonts, spacing and plain fields', async () => {
    const { page, region, template, type, button, stored, clear } = await openTemplates()
    await clear()
    await type('Hello{Shift+Home}')
    // Line spacing comes twice because it holds two settings: Double sets the line height, Medium
    // the 8px margin, and neither may reset the other.
    for (const [menu, choice] of [
      ['Font', 'Serif'],
      ['Font size', '14'],
      ['Line spacing', 'Double'],
      ['Line spacing', 'Medium']
    ] as const) {
      await button(menu).click()
      await button(choice).click()
      await page.getByRole('dialog').waitFor({ state: 'detached' })
      // The next menu acts on the selection, so the focus must be back first.
      await template.and(page.locator(':focus')).waitFor()
    }
    expect(await stored()).toMatch(/line-height: 2; margin: 0px 0px 8px.*times new roman.*font-size: 14pt.*Hello/)
    expect([await button('Font').textContent(), await button('Font size').textContent()]).toEqual(['Serif', '14'])

    const subject = region('Subject').locator('.ProseMirror')
    await subject.click()
    await type('For {ind')
    await page.getByRole('option').waitFor()
    // The first Enter takes the suggestion; the later ones must not break the line, hence one p
    // and no br.
    await type('{Enter}{Enter} {zzz{Enter}{Shift+Enter}!')
    expect([await subject.textContent(), await subject.locator('p, br').count()]).toEqual(['For {{industry}} {zzz!', 1])

    await region('Message').locator('.ProseMirror').click()
    // Markup in plain text stays text, and \r\n counts as one line break.
    await page.evaluate(() => navigator.clipboard.writeText('<b>b</b>\r\n\nc'))
    await type('a{Shift+Enter}{Control+v}{Enter}')
    expect(await region('Message').locator('output').textContent()).toBe('a\n<b>b</b>\n\nc')
  })
})
