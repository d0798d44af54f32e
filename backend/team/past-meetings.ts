/** A meeting that the team had before. People are named by their first name in lower case. */
export interface PastMeeting {
  /**
   * For a meeting with a customer, the part before the colon is the firm's `display_name` in
   * `accounts`, letter by letter; "Pipeline review" is the team alone and has no such part. The
   * title is text only and holds no id of the firm. What leads to the firm is `people`: "helen"
   * gives the id of a contact, and that contact's `account_id` is Oakrow. So a renamed firm needs
   * its title changed by hand, and a meeting moved to another firm needs other people as well as
   * another title.
   */
  title: string
  /**
   * A distance instead of a date, so that the meetings stay recent whenever the data are used. For
   * the same reason the transcripts say "tomorrow", "by Thursday" or "in two weeks" and never name
   * a date. The numbers also keep the story in order: Pellworth's price is discussed 6 days ago,
   * and the pipeline review 3 days ago already knows that Rob is checking the notice period. The
   * review also plans Amara's visit to the second warehouse, which Tidewell hears of 1 day ago. A
   * changed number must not put an answer before its question.
   */
  workdaysAgo: number
  /** Local time. */
  time: string
  /** The first is the host. */
  people: string[]
  /**
   * The same three names are the keys of `LINKS` in calendar-events.ts, where `addEvent` takes the
   * address of a call by its provider. The spelling has to agree in both places, the space in
   * "Google Meet" included. A further service would need an entry there before an event could get
   * a link for it. A planned event may go without a provider and then has no conferencing details,
   * but here the field is required, so a past meeting can't leave it out.
   */
  provider: 'Zoom' | 'Google Meet' | 'Microsoft Teams'
  /** What the host wrote down meanwhile. */
  notes: string
  /** Each line as "name: what was said". */
  transcript: string
}

/**
 * Stands from the oldest to the latest. Whoever speaks must be in `people` under the same name,
 * though not everybody there has to speak: Mara is silent in Northmoor's review. The host comes
 * first in `people` and also opens the talk. A transcript starts with a line break, right after
 * the backtick, so splitting it by lines gives an empty first line, but none at the end. Figures
 * are repeated by hand and must change together: Pellworth's 27,500 euros and 460 people are also
 * in `deals` and `accounts`, and the 18,000 approved is "18k" in the notes.
 */
export const pastMeetings: PastMeeting[] = [
  {
    title: 'Oakrow Care Homes: product demo',
    workdaysAgo: 8,
    time: '14:00',
    people: ['tomas', 'jonas', 'mara', 'helen', 'luis'],
    provider: 'Microsoft Teams',
    notes: '14 homes, one spreadsheet each\n300 calls a month about swaps!\nWorks council first, then two pilot homes',
    transcript: `
tomas: Hello Helen, hello Luis. Thanks for making the time. Jonas will show you the planner, and please stop him whenever something is unclear.
helen: Happy to. I should say that we still plan all fourteen homes in spreadsheets, one for each home.
jonas: Then let me begin with exactly that. This is one home for one week, and each colour is a qualification.
helen: So I can see at once whether there is a registered nurse on the night shift?
jonas: Yes. The night shift turns red as soon as no registered nurse is planned.
helen: That alone would save our managers two hours every week.
luis: Where do the qualifications come from? We keep them in our payroll system.
jonas: We read them from payroll every night. The payroll import takes one afternoon to set up.
luis: Good. And can staff swap shifts on their own phones?
jonas: They can offer a shift swap in the app, and the home manager approves it with one tap.
helen: Shift swaps are our biggest headache. Last month we counted more than three hundred phone calls about shift swaps.
mara: What would have to be true for you to try this in a few homes first?
helen: The works council has to agree, and I would want two homes with managers who like new things.
tomas: I'll send you the one-page overview for the works council tomorrow.
luis: I need the data protection documents as well, the payroll import touches personal data.
jonas: I'll share the data protection folder with you this afternoon.
helen: Then let's schedule a call with the two home managers in the week after next.
tomas: Perfect, I'll send three dates for that. Thank you both.`
  },
  {
    title: 'Pellworth Bakeries: pricing',
    workdaysAgo: 6,
    time: '10:30',
    people: ['tomas', 'mara', 'ines', 'rob'],
    provider: 'Zoom',
    notes: 'Only ~300 people at night\nBudget: 18k approved\nRob asks their lawyer about the notice period',
    transcript: `
tomas: Good morning Ines, good morning Rob. You wanted to talk about the price for the night bakery.
rob: Yes. The quote says 27,500 euros a year for 460 people, but only about 300 of them work at night.
ines: The day crew has fixed hours. They would never open the planner.
mara: Then we should only count the people who are planned. For 300 people the price is 19,800 euros a year.
rob: That is closer to our budget. We have 18,000 euros approved for this year.
mara: If you sign for two years, we can do 18,000 euros a year and include the training.
ines: The training matters to me. Our shift leads start at three in the morning, so the training has to come to them.
tomas: We have done that before. Amara would come to the night bakery for two nights.
ines: Great. What about the overtime report? Rob gets it from me by hand today.
tomas: The overtime report is part of the planner, and Rob can download it every Monday.
rob: Then the business case is easy. Overtime cost us 61,000 euros last quarter, mostly because nobody saw it coming.
mara: I'll send you the two-year offer with the training included today.
rob: I will check the notice period with our lawyer and get back to you by Thursday.
ines: And could you send me the training plan for the shift leads?
tomas: I'll ask Amara to write it, you will have it on Wednesday.`
  },
  {
    title: 'Kestrel Ground Handling: security questions',
    workdaysAgo: 4,
    time: '11:00',
    people: ['priya', 'jonas', 'aisha', 'piotr'],
    provider: 'Google Meet',
    notes: 'Piotr decides on security: single sign-on is a must\nAisha wants terminal two, 180 people',
    transcript: `
priya: Hi Aisha, hi Piotr. You sent us a list of security questions, so I brought Jonas.
piotr: Thank you. My first question is where the data is stored. Airport passes are sensitive data.
jonas: All data is stored in Frankfurt, and the backups are stored in Dublin.
piotr: And who can read the airport passes on your side?
jonas: Two people on our support team, and every access is written to an audit log that you can download.
aisha: For me the question is what happens when a flight is delayed. I move forty people within ten minutes.
priya: With ShiftBoard Live you drag the whole ramp crew to the new time, and everybody gets a message on the phone.
aisha: The ramp crew wears gloves. They need a message that they can read without unlocking the phone.
jonas: It comes as a normal notification, so the lock screen shows the new time and the gate.
piotr: We need single sign-on. Without single sign-on I can't approve anything.
jonas: Single sign-on is included. We can connect it to a test tenant first.
aisha: Can we try it with the ramp crew at one terminal? Terminal two has 180 people.
priya: Yes, a pilot with one terminal is how most airports start. A pilot takes six weeks.
piotr: I will review the audit log format before we talk about a pilot.
jonas: I'll send you a sample of the audit log and the single sign-on guide today.
priya: And I'll prepare a pilot plan for terminal two. Let's meet again next Tuesday.`
  },
  {
    title: 'Pipeline review',
    workdaysAgo: 3,
    time: '09:30',
    people: ['mara', 'tomas', 'priya', 'amara', 'jonas'],
    provider: 'Google Meet',
    notes: 'Pellworth: three months notice is fine\nTidewell: second warehouse on Thursday\nNorthmoor: proposal this week',
    transcript: `
mara: Good morning everybody. Let's go through the deals that should close this quarter.
tomas: Pellworth is close. Rob is checking the notice period, and the two-year offer fits their budget.
mara: What could still go wrong with Pellworth?
tomas: Only the notice period. If their lawyer wants three months, I would accept three months.
mara: Agreed, three months is fine.
priya: Tidewell has been running the pilot for two weeks. The planners like it, but the second warehouse has not started.
amara: I can go to the second warehouse on Thursday and set it up with Kofi.
priya: That would help a lot. The pilot ends in three weeks, and without the second warehouse we have no comparison.
mara: Amara, please call Kofi today so that he can bring the shift leads.
amara: Will do. Northmoor wants to renew and to add the theatre staff, but their budget round ends in two weeks.
mara: Then Northmoor needs a proposal this week. Who writes the proposal?
amara: I'll write the proposal tomorrow, and I need the new price list for it.
mara: I'll send you the price list after this call.
jonas: One thing from my side. Three customers asked for single sign-on this month, so I am preparing a short guide.
mara: Good. Share the guide with everybody when it is ready.`
  },
  {
    title: 'Northmoor Clinics: quarterly review',
    workdaysAgo: 2,
    time: '15:00',
    people: ['amara', 'mara', 'greta', 'ben'],
    provider: 'Zoom',
    notes: 'Open shifts 74 → 21 a month\nAgency costs −12k a month\nTheatre staff: about 90 people',
    transcript: `
amara: Hello Greta, hello Ben. It is three months since we last looked at the numbers together.
greta: Yes, and I am curious. Ben tells me that the rota is published earlier now.
ben: We publish the rota four weeks ahead. Before the planner it was nine days.
amara: That matches what I see. Open shifts went down from 74 to 21 a month.
greta: What did that do to our agency costs?
ben: Agency costs fell by about 12,000 euros a month, because we see open shifts in time to ask our own people.
greta: That is the number I need for the budget round.
amara: Is there anything that doesn't work well yet?
ben: The theatre staff. They are planned by the surgeons' office on a whiteboard, so I never know who is free.
greta: I would like to bring the theatre staff into the planner before the summer. That is about 90 people.
amara: We can do that. The theatre staff need on-call duties, and on-call duties are part of your plan already.
greta: The budget round closes in two weeks. I need a written proposal before that.
amara: I'll send you the proposal for the renewal and the theatre staff by Friday.
ben: Could you also show the surgeons' office how on-call duties look? They trust a demo more than me.
amara: Of course. Let's book half an hour with them next week.
greta: Thank you, this was a good quarter.`
  },
  {
    title: 'Tidewell Logistics: pilot check-in',
    workdaysAgo: 1,
    time: '13:30',
    people: ['priya', 'mara', 'dana', 'kofi'],
    provider: 'Zoom',
    notes: 'Dana decides at the end of the month\nFive warehouses if the second one works\nMeet Marcus (procurement)',
    transcript: `
priya: Hi Dana, hi Kofi. The pilot in the first warehouse is two weeks old now. How does it feel?
kofi: Honestly better than I expected. I plan the late shift in twenty minutes, and it used to take me the whole morning.
dana: The shift leads say the same. What they miss is a view of the forklift licences.
priya: You can add forklift licences as a qualification. Then the planner warns you when a shift has too few drivers.
kofi: I didn't know that. How many qualifications can one person have?
priya: As many as you like. One of our customers has eleven.
dana: My concern is the second warehouse. It should have started last week.
mara: That is on us, and I am sorry. Amara can be at the second warehouse on Thursday morning.
kofi: Thursday works. I'll bring the three shift leads.
dana: Good, because I have to decide at the end of the month. If the second warehouse saves as much time as the first one, we will roll it out everywhere.
priya: What does everywhere mean for you?
dana: Five warehouses and about 840 people. Procurement would want a purchase order for the whole year.
mara: Then I would like to include procurement early. Could you introduce me to the person who handles it?
dana: Sure, I'll introduce you to Marcus by email today.
priya: I'll send Kofi a short video about forklift licences, and let's review the numbers of both warehouses in two weeks.
kofi: Perfect, thank you.`
  }
]
