/** Calls between a seller (S) and a buyer (B), played to the recogniser and written down as it heard them. */
export const heardCalls = {
  discovery: `
S: Hi laura good to meet you how was your weekend.
B: Hello tom it was nice thank you we went to the lake.
S: Great I am happy that we found the time today shall we start.
B: Sure go ahead.
S: How do you plan your drivers at the moment.
B: We do it by hand and a big spread sheet it takes two people the whole Friday.
S: That sounds like a lot of work how many drivers do you have.
B: We have eighty five drivers in three cities.
S: And what happens when somebody is sick.
B: Then the phone rings all morning last month we lost to customers because a truck did not arrive.
S: But she have you set aside the budget for a new system.
B: Yes we have a budget of forty thousand dollars for this year.
S: Good one would you like to start.
B: We want to start in march before the busy season.
S: Are you looking at covered products as well.
B: Yes we also have an offer from another company and they are cheaper than new.
S: I understand and who decides to india and.
B: That would be marked as our finance director I only make the recommendation.
S: Then it would be good to have martin in the next call.
B: I will ask them to join us on Thursday.
S: Perfect I will send you a proposal by Wednesday.
B: Thank you have a nice day.
S: You tube goodbye.`,
  price: `
S: Good morning robert thanks for joining.
B: Good morning I have only twenty minutes.
S: No problem dude you have the chance to look at our offer.
B: I did honestly thirty thousand dollars a year is too expensive for us.
S: What did you expect.
B: We were thinking of something around twenty two thousand.
S: If you sign for two years I can give you a discount of fifteen percent.
B: That is better but it is still above our limit.
S: We could leave out the premium support then the price is twenty four thousand dollars.
B: That could work does not include the training.
S: Yes the training is included.
B: Okay I need to check with our legal team about the two year contract.
S: When can you give me an answer.
B: I can tell you by next Friday.
S: Great I will send you the new offered this afternoon.
B: Sounds good thank you.`,
  complaint: `
S: Hello susan I've heard that you are not happy what happened.
B: Hello well the system was down for three hours on Monday morning.
S: I am very sorry about that.
B: Our nurses could not see their shifts and two wars have nobody at the desk.
S: That should not happen get the support team help you.
B: No I call four times and nobody answered.
S: That is not good enough I will find out why.
B: If this happens again we will cancel the contract.
S: I understand I will send you a written report by tomorrow evening.
B: And we expect a refund for this month.
S: I will talk to my manager about the refund and call you back on Thursday.
B: Okay please also give me your direct phone number.
S: Of course I will I'm a hole you my number right after this call.`,
  demo: `
S: Welcome everybody I will share my screen and show you how the planner works it takes about fifteen minutes.
B: Perfect I can see your screen.
S: On the left to use new york teams and on the right to see the week the red field means that somebody is missing.
B: Can we see the qualifications of the people as well.
S: Yes you click on the name and the certificates open.
B: Nice what happens if a certified that expires.
S: The plan or warns you thirty days before.
B: That is very useful west pier we have a fine of twelve thousand euros because of forklift license have expired.
S: With this you would have known in time.
B: Does it work with our time clock spare are from a small company in austria.
S: I do not know that yet I will check with our engineers and tell you by Thursday.
B: Please do if the time blocks do not work with it we cannot buy it.
S: Understood is there anything else that you would like to see.
B: How does a driver tell us that he is old.
S: He presses one button on the phone and the planner looks for somebody else.
B: My drivers are not good with phones many of them are over fifty five.
S: Then they can also just call and you enter it yourself.
B: All right I like it I will shoulder according to my colleague sandra who runs the other depot.
S: Great shall we speak again next week.
B: Yes Wednesday yeah that works for me.`
}
