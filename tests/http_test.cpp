#include "stage/http.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <optional>

#include "complaints.h"
#include "stage/mailbox.h"

using namespace stage;

namespace {

HttpAnswer service(const HttpAsked& asked) {
  if (asked.path == "/silent") return {.silent = true};
  if (asked.path == "/large") return {.body = std::string(9 << 20, 'x')};
  if (asked.path == "/missing") return {.status = 404, .body = "gone"};
  std::string text = asked.method + " " + asked.path;
  for (const auto& fields : {asked.query, formDecoded(asked.body)})
    for (const auto& [name, value] : fields) text += " " + name + "=" + value;
  return {.body = text};
}

HttpReply replyTo(const HttpRequest& request) {
  std::optional<HttpReply> reply;
  askHttp(request, [&](const HttpReply& came) { reply = came; });
  awaitReplies(10);
  deliver();
  return reply.value_or(HttpReply{-1, "", "no reply"});
}

}  // namespace

TEST(Http, AsksAService) {
  const HttpServer server(service);
  const std::string here = server.address();
  EXPECT_EQ(replyTo({here + "/v2/user?" + formEncoded({{"id", "5"}, {"name", "a&b=ü c"}})}).body,
            "GET /v2/user id=5 name=a&b=ü c");
  EXPECT_EQ(replyTo({.url = here + "/", .method = "POST", .body = formEncoded({{"token", "+/="}})}).body,
            "POST / token=+/=");
  const HttpReply probe = replyTo({.url = here, .method = "HEAD"});
  EXPECT_TRUE(probe.good() && probe.body.empty());
  const HttpReply missing = replyTo({here + "/missing"});
  EXPECT_EQ(missing.status, 404);
  EXPECT_EQ(missing.body, "gone");
  EXPECT_FALSE(missing.good());
}

TEST(Http, AlwaysReplies) {
  std::string gone;
  {
    const HttpServer server(service);
    gone = server.address();
    EXPECT_EQ(replyTo({.url = gone + "/silent", .timeout = .05}).status, 0);
    EXPECT_EQ(replyTo({gone + "/large"}).status, 0);
  }
  for (const std::string& url : {gone, std::string("http://example.com"), std::string("file:///etc/passwd"),
                                 std::string("no address"), std::string()}) {
    const HttpReply reply = replyTo({url});
    EXPECT_EQ(reply.status, 0) << url;
    EXPECT_NE(reply.error, "") << url;
  }
}

TEST(Http, ForgetsCancelledRequestsAndWaitsOnceForSilence) {
  const HttpServer server(service);
  bool replied = false;
  cancelHttp(askHttp({server.address()}, [&](const HttpReply&) { replied = true; }));
  awaitReplies(10);
  deliver();
  EXPECT_FALSE(replied);

  const HttpCall call = askHttp({server.address() + "/silent"}, [&](const HttpReply&) { replied = true; });
  EXPECT_EQ(outstanding(), 1);
  awaitReplies(.05);
  EXPECT_EQ(outstanding(), 0);
  cancelHttp(call);
}

TEST(Http, RequestsThatHangHoldUpNoOther) {
  const HttpServer server(service);
  std::vector<HttpCall> hanging;
  for (int i = 0; i < 4; ++i) hanging.push_back(askHttp({server.address() + "/silent"}, {}));
  bool replied = false;
  askHttp({server.address()}, [&](const HttpReply& reply) { replied = reply.good(); });
  for (int i = 0; i < 500 && !replied; ++i) {
    usleep(10000);
    deliver();
  }
  EXPECT_TRUE(replied);
  for (const HttpCall call : hanging) cancelHttp(call);
}

TEST(Link, LeadsOnlyToTheWeb) {
  Complaints complaints;
  std::vector<std::string> opened;
  onOpenLink([&](const std::string& url) { opened.push_back(url); });
  for (const std::string url : {"https://example.com/a?b=$(c)", "HTTP://example.com", "file:///etc/passwd",
                                "javascript:alert(1)", "https://", "--help", "https://a b"})
    openLink(url);
  onOpenLink({});
  complaints.expect(std::vector<std::string>(5, "not a link to the web"));
  EXPECT_EQ(opened, (std::vector<std::string>{"https://example.com/a?b=$(c)", "HTTP://example.com"}));
}
