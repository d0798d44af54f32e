/*
 * Supplies the template screen with a list of variables and one HTML template to fill its editor.
 * The template refers to a variable by its value where it has one, so company appears as
 * account.name. It also names nobody, which no entry in the list has.
 */
import type { TemplateVariable } from '../../templates/index.ts'

export const SAMPLE_VARIABLES: TemplateVariable[] = [
  { name: 'first_name', description: 'The first name of the contact' },
  { name: 'company', value: 'account.name', description: 'The name of their company' },
  { name: 'industry' }
]

/**
 * The line breaks around the inline condition fall inside its tags, so no white space slips in as
 * text between the branches. data-values holds JSON with double quotes, which is why that
 * attribute is in single quotes.
 */
export const SAMPLE_TEMPLATE = `
<p>Hi {{first_name | fallback: "there"}},</p>
<p>{{!#opener: One line about their latest news}} It was good to meet you at {{*the event}}.</p>
<p>Teams in <span data-type="conditional-block" data-block-id="industry" data-field="industry" data-operator="IS_NOT_EMPTY"
  ><span data-type="conditional-if-branch">{{industry}}</span><span data-type="conditional-else-branch">your field</span></span
  > save <span data-type="formula" data-id="hours_saved"></span> hours a week, says {{nobody}}.</p>
<div data-type="conditional-block-level" data-block-id="plan" data-field="plan" data-operator="INCLUDES_ANY" data-values='["Team","Business"]'>
  <div data-type="conditional-block-level-if-branch"><p>Onboarding is part of the plan that {{account.name}} has.</p></div>
  <div data-type="conditional-block-level-else-branch"><p>Ask <span data-type="slack-mention" data-ref="priya"></span> for an offer,
    or use <span data-type="skill-chip" data-id="quote" data-label="Draft a quote"></span>.</p></div>
</div>
<div class="kiroa-signature-container" data-kiroa-signature="true"><p>Ada Byron<br>Account executive</p></div>`
