import { serverNow } from "../../../shared/serverClock.ts";
import {
  apiJoinWaitlist,
  apiRequestAuthenticatorLogin,
  apiRequestPhoneOtp,
  apiResendOtp,
  apiVerifyAuthenticator,
  apiVerifyOtp,
} from "../../core/endpoints/signIn.ts";
import { normalizeInviteCode } from "../../core/links/linkReaders.ts";
import { ApiRequestError, hasErrorCode } from "../../core/requests/ApiRequestError.ts";
import { RATE_LIMITED_TEXT } from "../../core/requests/failureTexts.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { AuthenticatorChallenge, AuthReply, OtpChallenge, OtpChannel } from "../../records/session.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { conferenceLink } from "../guestConference/conferenceLink.ts";
import { describeDevice } from "../record/deviceId.ts";
import { sessionState, type SignInStep } from "../sessionState.ts";
import { normalizePhoneNumber } from "./phoneNumberRules.ts";
import { keepSentCode, readSentCode } from "./sentCode.ts";
import { signInForm } from "./signInForm.ts";
import { describeAuthenticatorChallenge, describeOtpDelivery, otpChannelLabel } from "./signInTexts.ts";
import { signInStepHint } from "./stepTexts.ts";

/** None of them fails: the outcome stands in the status line. */
export interface SignInHandlers {
  changePhone(text: string): void;
  backToPhone(): void;
  /** Asks first whether the number has an authenticator, unless a text channel is named or `skipProbe` is set. */
  requestLoginCode(channel?: OtpChannel, skipProbe?: boolean): Promise<void>;
  /** After a reload. */
  returnToSentCode(): void;
  requestAuthenticatorLogin(): Promise<void>;
  resendLoginCode(channel?: OtpChannel): Promise<void>;
  joinWaitlist(): Promise<void>;
  verifyLoginCode(): Promise<void>;
  verifyAuthenticatorCode(): Promise<void>;
}

/** Not in `app.do`: they come with the sign-in screen, and its fields need them without a wait. */
export const signInHandlers = defineResource("signIn", "device", createSignInHandlers);

/** What a failure shows; without a status text the one of the attempt stays. */
type Texts = { errorText: string; statusText?: string };

const CHECK_NUMBER = "Проверьте номер и попробуйте еще раз.";

function createSignInHandlers(app: AppRuntime): SignInHandlers {
  const form = app.slice(signInForm);
  const { status } = app.do;

  async function attempt(statusText: string | null, work: () => Promise<void>, explain: (error: unknown) => Texts) {
    status.setErrorText("");
    if (statusText) status.setStatusText(statusText);
    try {
      await status.whileBusy(work);
    } catch (error) {
      const texts = explain(error);
      status.setErrorText(texts.errorText);
      if (texts.statusText !== undefined) status.setStatusText(texts.statusText);
    }
  }

  function goTo(authStep: SignInStep, statusText: string) {
    status.setStatusText(statusText);
    app.slice(sessionState).set({ authStep });
  }

  const phone = () => normalizePhoneNumber(form.get().phoneInput);
  const inviteCode = () => normalizeInviteCode(form.get().inviteCodeInput) || undefined;
  const signUp = () => ({ allowConferenceSignup: app.slice(conferenceLink).get().pendingConferenceToken !== "" });

  function takeCodeRequest(request: OtpChallenge, number: string) {
    keepSentCode({ phone: number, sentAt: Date.now(), request });
    form.set({
      phoneInput: number,
      requestState: request,
      otpInput: "",
      otpRetryAt: inSeconds(request.retry_after_seconds),
      inviteRequired: false,
      failedAvailableChannels: null,
    });
    goTo("verify", describeOtpDelivery(request));
  }

  function takeAuthenticatorChallenge(challenge: AuthenticatorChallenge) {
    form.set({ authenticatorState: challenge, authenticatorCode: "", requestState: null, inviteRequired: false });
    goTo("authenticator", describeAuthenticatorChallenge(challenge));
  }

  async function probeAuthenticator(number: string): Promise<AuthenticatorChallenge | null> {
    try {
      const challenge = await apiRequestAuthenticatorLogin(number, undefined, { loginOnly: true });
      return challenge.status === "code_required" || challenge.status === "setup_required" ? challenge : null;
    } catch (error) {
      if (hasErrorCode(error, "authenticator_not_enabled")) return null;
      throw error;
    }
  }

  function explainInviteRefusal(error: unknown): Texts | null {
    if (!hasErrorCode(error, "invite_required", "invalid_invite")) return null;
    form.set({ inviteRequired: true });
    app.slice(sessionState).set({ authStep: "phone" });
    return hasErrorCode(error, "invite_required")
      ? { errorText: "", statusText: "В Велмо сейчас можно зарегистрироваться только по приглашению." }
      : {
          errorText: "Приглашение недействительно или уже использовано.",
          statusText: "Проверьте приглашение и попробуйте ещё раз.",
        };
  }

  function explainRateLimit(error: unknown): Texts | null {
    if (!(error instanceof ApiRequestError) || (error.code !== "otp_resend_not_ready" && error.status !== 429))
      return null;
    form.set({ otpRetryAt: inSeconds(error.retryAfterSeconds) });
    return { errorText: RATE_LIMITED_TEXT, statusText: RATE_LIMITED_TEXT };
  }

  function explainFailedRequest(error: unknown): Texts {
    const errorText = describeFailure(error, "Не удалось запросить код");
    if (!isDeliveryFailure(error)) return { errorText, statusText: CHECK_NUMBER };
    form.set({ failedAvailableChannels: error.availableChannels ?? [] });
    const statusText =
      error.code === "otp_channel_unavailable"
        ? "Выбранный способ доставки сейчас недоступен."
        : "Не удалось отправить код. Попробуйте другой способ доставки или позже.";
    return { errorText, statusText };
  }

  function explainFailedResend(error: unknown, request: OtpChallenge): Texts {
    const errorText = describeFailure(error, "Не удалось повторно отправить код");
    if (!isDeliveryFailure(error)) return { errorText, statusText: "" };
    if (error.availableChannels?.length) {
      form.set({ requestState: { ...request, available_channels: error.availableChannels } });
    }
    const statusText =
      error.code === "otp_channel_unavailable"
        ? "Этот способ доставки сейчас недоступен."
        : "Не удалось доставить код. Попробуйте другой способ.";
    return { errorText, statusText };
  }

  function verify(statusText: string, failureText: string, send: () => Promise<AuthReply>) {
    return attempt(
      statusText,
      async () => app.do.session.storeNewSession(await send()),
      (error) => {
        if (hasErrorCode(error, "expired_otp")) keepSentCode(null);
        return {
          errorText: describeFailure(error, failureText),
          statusText: "Не удалось завершить вход. Попробуйте снова.",
        };
      },
    );
  }

  return {
    changePhone(phoneInput) {
      form.set({
        phoneInput,
        inviteRequired: false,
        waitlistJoined: false,
        failedAvailableChannels: null,
        authenticatorState: null,
      });
      status.setErrorText("");
      status.setStatusText(signInStepHint("phone"));
    },

    backToPhone() {
      form.set({ authenticatorState: null, authenticatorCode: "" });
      status.setErrorText("");
      goTo("phone", signInStepHint("phone"));
    },

    // The challenge on screen stays until the next one has come, so a failed request leaves its step usable.
    requestLoginCode(channel, skipProbe = false) {
      form.set({ waitlistJoined: false });
      return attempt(
        "Запрашиваем код подтверждения…",
        async () => {
          const number = phone();
          const probing = !skipProbe && (!channel || channel === "otp_call");
          const challenge = probing ? await probeAuthenticator(number) : null;
          if (challenge) return takeAuthenticatorChallenge(challenge);
          const sent = readSentCode();
          if (!channel && sent?.phone === number) return takeCodeRequest(sent.request, number);
          takeCodeRequest(await apiRequestPhoneOtp(number, inviteCode(), channel, signUp()), number);
          form.set({ authenticatorState: null, authenticatorCode: "" });
        },
        (error) => explainInviteRefusal(error) ?? explainRateLimit(error) ?? explainFailedRequest(error),
      );
    },

    returnToSentCode() {
      const sent = readSentCode();
      if (sent && app.slice(sessionState).get().authStep === "phone") takeCodeRequest(sent.request, sent.phone);
    },

    requestAuthenticatorLogin() {
      form.set({ waitlistJoined: false });
      return attempt(
        "Проверяем возможность входа через Authenticator…",
        async () => takeAuthenticatorChallenge(await apiRequestAuthenticatorLogin(phone(), inviteCode(), signUp())),
        (error) =>
          explainInviteRefusal(error) ?? {
            errorText: describeFailure(error, "Не удалось запросить вход через Authenticator"),
            statusText: CHECK_NUMBER,
          },
      );
    },

    async resendLoginCode(channel) {
      const request = form.get().requestState;
      if (!request) return;
      await attempt(
        `Пытаемся отправить код через ${otpChannelLabel(channel)}…`,
        async () => takeCodeRequest(await apiResendOtp(request.request_id, channel), phone()),
        (error) => explainRateLimit(error) ?? explainFailedResend(error, request),
      );
    },

    joinWaitlist: () =>
      attempt(
        null,
        async () => {
          await apiJoinWaitlist(phone());
          form.set({ waitlistJoined: true });
          status.setStatusText(
            "Номер добавлен в лист ожидания. Мы свяжемся с вами, когда откроется новая волна приглашений.",
          );
        },
        (error) => ({ errorText: describeFailure(error, "Не удалось записать в лист ожидания") }),
      ),

    async verifyLoginCode() {
      const { requestState, otpInput } = form.get();
      if (!requestState) return;
      await verify("Проверяем код…", "Не удалось подтвердить код", async () =>
        apiVerifyOtp({ requestId: requestState.request_id, code: otpInput, ...(await describeDevice()) }),
      );
    },

    async verifyAuthenticatorCode() {
      const { authenticatorState: challenge, authenticatorCode: code } = form.get();
      if (!challenge || challenge.status === "pending_verification") return;
      const ids = { enrollmentId: challenge.enrollment_id, challengeId: challenge.challenge_id };
      await verify("Проверяем код из приложения…", "Не удалось подтвердить код из приложения", async () =>
        apiVerifyAuthenticator({ ...ids, code, ...(await describeDevice()) }),
      );
    },
  };
}

function isDeliveryFailure(error: unknown): error is ApiRequestError {
  return hasErrorCode(error, "otp_channel_unavailable", "otp_delivery_failed");
}

function inSeconds(seconds: number | null | undefined): number {
  return serverNow() + (seconds ?? 0) * 1000;
}
