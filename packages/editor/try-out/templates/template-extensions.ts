/*
 * Puts together the extension lists that the template screen installs. The variable extensions
 * form a list of their own, since the subject line takes them without the rest, and the mail list
 * spreads the same ones in. Every extension that needs the variables gets them through one getter,
 * so the fields can't disagree.
 */
import type { Extensions } from '@tiptap/core'
import { Color, FontFamily, FontSize } from '@tiptap/extension-text-style'
import { StarterKit } from '@tiptap/starter-kit'
import { emailParagraphSpacing, SpanHighlight, StyledSpanTextStyle } from '../../index.ts'
import * as templates from '../../templates/index.ts'
import { openConditionForm } from './open-condition-form.tsx'
import { SAMPLE_VARIABLES } from './sample-template.ts'

const getVariables = () => SAMPLE_VARIABLES
/**
 * Shared by the inline and the block condition, so both offer the same variables and open the same
 * form.
 */
const conditions = { getVariables, isAdvPersonalizationEnabled: true, openConditionalPopover: openConditionForm }

/**
 * Already part of mailExtensions, so an editor should install one list or the other, not both.
 */
export const variableExtensions: Extensions = [
  templates.variable.configure({ getVariables }),
  templates.customSuggestion.configure({ getVariables }),
  templates.variablePlugin
]

/** All that a host of mail templates would install. */
export const mailExtensions: Extensions = [
  StarterKit.configure({ trailingNode: false }),
  StyledSpanTextStyle,
  Color,
  FontFamily,
  FontSize,
  SpanHighlight.configure({ multicolor: true }),
  emailParagraphSpacing,
  ...variableExtensions,
  templates.customVariable,
  templates.placeholder,
  templates.conditionalBlock.configure(conditions),
  templates.conditionalIfBranch,
  templates.conditionalElseBranch,
  templates.conditionalBlockLevel.configure(conditions),
  templates.conditionalBlockLevelIfBranch,
  templates.conditionalBlockLevelElseBranch,
  templates.conditionalBlockSlash,
  templates.formula,
  templates.slackMention,
  templates.skillChip,
  templates.signatureBlock,
  templates.safeSplitBlock
]
